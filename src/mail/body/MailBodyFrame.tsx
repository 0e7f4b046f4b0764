import type { RemoteImageToken } from "common/mail";
import { ImageOff, ShieldCheck } from "lucide-react";
import { useEffect, useMemo, useState } from "react";
import { Button, classes } from "@/core/ui";
import { buildMailBodyDocument } from "./buildMailBodyDocument";
import { isCopied, placeImage, watchDocument } from "./frame-document";
import { type ImageProgress, loadRemoteImages } from "./remote-images";

const FIRST_HEIGHT = 420;
const GREATEST_HEIGHT = 60_000;
const NO_IMAGES: readonly RemoteImageToken[] = [];

interface MailBodyFrameProps {
  emailId: number;
  html: string;
  images?: readonly RemoteImageToken[];
  remoteImageCount?: number;
  className?: string;
}

/** A mail's HTML in a frame that runs no script and asks nobody for anything. */
export const MailBodyFrame = (props: MailBodyFrameProps) => <Frame key={props.html} {...props} />;

function Frame(props: MailBodyFrameProps) {
  const { emailId, html, images = NO_IMAGES, remoteImageCount = images.length, className } = props;
  const source = useMemo(() => buildMailBodyDocument(html), [html]);
  const [shown, setShown] = useState<Document | null>(null);
  const [height, setHeight] = useState(FIRST_HEIGHT);
  const [progress, setProgress] = useState<ImageProgress>({ status: "loading", loaded: 0 });
  const [retries, setRetries] = useState(0);

  useEffect(() => {
    if (!shown?.body) return;
    // A change of a single pixel is let pass, so that the frame and its content cannot push each other.
    return watchDocument(shown, (next) => setHeight((last) => (Math.abs(next - last) > 1 ? next : last)));
  }, [shown]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each retry is a new run
  useEffect(() => {
    if (!shown || images.length === 0) return;
    return loadRemoteImages({
      emailId,
      tokens: images.map(({ token }) => token),
      hasWithheld: remoteImageCount > images.length,
      place: (token, address) => placeImage(shown, token, address),
      report: setProgress,
      isCopied: () => isCopied(shown),
    });
  }, [shown, emailId, images, remoteImageCount, retries]);

  return (
    <div>
      {images.length > 0 && (
        <ImageStatus {...progress} total={images.length} onRetry={() => setRetries(retries + 1)} />
      )}
      <iframe
        title="邮件正文"
        // In Safari no listener of this page hears a press in there: links have to open by themselves.
        sandbox="allow-same-origin allow-popups allow-popups-to-escape-sandbox"
        referrerPolicy="no-referrer"
        srcDoc={source}
        scrolling={height > GREATEST_HEIGHT ? "auto" : "no"}
        style={{ height: Math.min(height, GREATEST_HEIGHT) }}
        className={classes("box-content block w-full rounded-lg bg-white [color-scheme:light]", className)}
        onLoad={({ currentTarget }) => setShown(currentTarget.contentDocument)}
      />
    </div>
  );
}

function ImageStatus({ status, loaded, total, onRetry }: ImageProgress & { total: number; onRetry(): void }) {
  const canRetry = status === "partial" || status === "failed";
  const Icon = canRetry ? ImageOff : ShieldCheck;
  const text = {
    loading: `正在通过安全代理加载图片 ${loaded}/${total}…`,
    ready: `已安全加载 ${loaded} 张图片`,
    partial: `已加载 ${loaded}/${total} 张图片，其余图片受安全限制或图片源不可用`,
    failed: "图片暂时无法加载，正文仍可正常阅读",
  }[status];
  return (
    <div
      role="status"
      className="mx-auto flex min-h-8 max-w-195 items-center gap-1.5 px-4 text-faint text-xs sm:px-6 dark:px-0"
    >
      <Icon size={14} className="shrink-0" />
      {text}
      {canRetry && (
        <Button kind="quiet" size="sm" className="text-accent!" onClick={onRetry}>
          重试
        </Button>
      )}
    </div>
  );
}
