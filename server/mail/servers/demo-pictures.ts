import { crc32, deflateSync } from "node:zlib";

const WIDTH = 600;
const HEIGHT = 180;

function chunk(type: string, content: Buffer) {
  const framed = Buffer.concat([Buffer.alloc(4), Buffer.from(type), content, Buffer.alloc(4)]);
  framed.writeUInt32BE(content.length);
  framed.writeUInt32BE(crc32(framed.subarray(4, -4)), framed.length - 4);
  return framed;
}

/** A PNG of hills under a sky, in colours that follow from its name. */
export function demoPicture(name: string): Buffer {
  const seed = crc32(name);
  const [red, green] = [60 + (seed % 90), 110 + ((seed >>> 8) % 70)];
  const colors = [0, 1, 2, 3].map((hills) =>
    [red, green, 210].map((part) => part + (255 - part) * (0.8 - 0.25 * hills)),
  );
  const rowLength = 1 + WIDTH * 3;
  const rows = Buffer.alloc(rowLength * HEIGHT);
  for (let x = 0; x < WIDTH; x += 1) {
    const ridges = [70, 105, 140].map(
      (top, at) => top + 18 * Math.sin(x / (55 + 20 * at) + (seed % 7) + at * 2),
    );
    for (let y = 0; y < HEIGHT; y += 1) {
      const hills = ridges.filter((ridge) => y > ridge).length;
      rows.set(colors[hills] as number[], y * rowLength + 1 + x * 3);
    }
  }
  const header = Buffer.from([0, 0, 0, 0, 0, 0, 0, 0, 8, 2, 0, 0, 0]);
  header.writeUInt32BE(WIDTH, 0);
  header.writeUInt32BE(HEIGHT, 4);
  return Buffer.concat([
    Buffer.from("\x89PNG\r\n\x1a\n", "latin1"),
    chunk("IHDR", header),
    chunk("IDAT", deflateSync(rows)),
    chunk("IEND", Buffer.alloc(0)),
  ]);
}
