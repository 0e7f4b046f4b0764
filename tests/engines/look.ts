import type { Hands } from "./hands";

/** Finds a text where it stands last on the page, and the letters that are nearly as light or as dark as their ground. */
export const look = (hands: Hands, wanted: string) =>
  hands.run((wanted) => {
    const LEAST_CONTRAST = 2;
    const canvas = document.createElement("canvas").getContext("2d", { willReadFrequently: true });

    /** Of colours that lie over each other, the lowest first. */
    function luminance(colors: string[]) {
      if (!canvas) throw new Error("There is nothing to mix colours on");
      for (const color of colors) {
        canvas.fillStyle = color;
        canvas.fillRect(0, 0, 1, 1);
      }
      const [red = 0, green = 0, blue = 0] = Array.from(
        canvas.getImageData(0, 0, 1, 1).data,
        (part) => (part / 255) ** 2.2,
      );
      return 0.21 * red + 0.72 * green + 0.07 * blue;
    }

    const frameOf = ({ ownerDocument }: Element) => ownerDocument.defaultView?.frameElement;
    function* around(element: Element) {
      for (let at: Element | null | undefined = element; at; ) {
        yield at;
        const root = at.getRootNode();
        at = at.parentElement ?? ("host" in root ? (root.host as Element) : frameOf(at));
      }
    }
    /** Nobody knows it on a picture. */
    function groundOf(element: Element) {
      const styles = Array.from(around(element), (at) => getComputedStyle(at));
      if (styles.some(({ backgroundImage }) => backgroundImage !== "none")) return undefined;
      return ["white", ...styles.map(({ backgroundColor }) => backgroundColor).reverse()];
    }
    function middleOf(element: Element) {
      const { left, top, width, height } = element.getBoundingClientRect();
      const middle = { x: left + width / 2, y: top + height / 2 };
      for (let frame = frameOf(element); frame; frame = frameOf(frame)) {
        const { left, top } = frame.getBoundingClientRect();
        middle.x += left + frame.clientLeft;
        middle.y += top + frame.clientTop;
      }
      return { x: Math.round(middle.x), y: Math.round(middle.y) };
    }

    let place: { x: number; y: number } | undefined;
    const pale: string[] = [];
    function readAll(root: Document | ShadowRoot) {
      for (const element of root.querySelectorAll("*")) {
        const inner = element.shadowRoot ?? (element as HTMLIFrameElement).contentDocument;
        if (inner) readAll(inner);
        const texts = [...element.childNodes].filter(({ nodeType }) => nodeType === Node.TEXT_NODE);
        const text = texts.map(({ nodeValue }) => nodeValue).join("");
        const isSeen = element.checkVisibility({ opacityProperty: true, visibilityProperty: true });
        if (!text.trim() || !isSeen) continue;
        if (text.includes(wanted)) place = middleOf(element);
        const ground = groundOf(element);
        if (!ground) continue;
        const letters = luminance([...ground, getComputedStyle(element).webkitTextFillColor]);
        const [dark = 0, light = 0] = [letters, luminance(ground)].sort((one, other) => one - other);
        if ((light + 0.05) / (dark + 0.05) < LEAST_CONTRAST) pale.push(text);
      }
    }
    readAll(document);
    return { place, pale };
  }, wanted);
