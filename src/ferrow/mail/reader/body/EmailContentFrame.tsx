/*
 * Turns a message's raw HTML into its processed form through a query, and shows the result in
 * `IsolatedHtml`. The settings, the sender and a click on the banner together decide whether
 * images are loaded; that choice and the theme go into the query's options.
 */
import { keepPreviousData, useQuery } from "@tanstack/react-query";
import { useEffect, useState } from "react";
import { useSettings } from "../../../core/data/settings";
import { emailContentQueryOptions, shouldLoadImages } from "../../../core/data/thread";
import { Skeleton } from "../../../core/kit/display";
import { useTheme } from "../../../core/theme";
import { markThreadOpenCacheHit, markThreadOpenPainted } from "../open-timing";
import { ThreadLoadError } from "../ThreadLoadError";
import { HiddenImagesBanner } from "./HiddenImagesBanner";
import { IsolatedHtml } from "./IsolatedHtml";

interface EmailContentFrameProps {
  id: string;
  threadId: string;
  html: string;
  senderEmail: string;
}

export function EmailContentFrame({ id, threadId, html, senderEmail }: EmailContentFrameProps) {
  const settings = useSettings();
  const theme = useTheme().resolvedTheme;
  // Lives only as long as this component: the sender is not remembered, and after a new mount the
  // settings decide again.
  const [isShownOnce, setIsShownOnce] = useState(false);
  // A failed image brings up the banner only while images are held back; once they are shown, a
  // failure sets this to false.
  const [hasFailedImage, setHasFailedImage] = useState(false);
  const showsImages = isShownOnce || shouldLoadImages(settings.data?.settings, senderEmail);
  // Waits for the settings, or the body could be asked for with the wrong choice about images.
  const body = { messageId: id, html, shouldLoadImages: showsImages, theme, enabled: !settings.isPending };
  // While another theme or image choice loads, the previous body stays in place instead of the
  // skeleton.
  const { data, isError, refetch } = useQuery({
    ...emailContentQueryOptions(body),
    placeholderData: keepPreviousData,
  });

  // State keeps the value of the first render. Data that is there already at that point came from
  // the cache, and data that arrives later does not change the answer.
  const [wasCached] = useState(data !== undefined);
  useEffect(() => markThreadOpenCacheHit(threadId, wasCached), [threadId, wasCached]);

  // An error takes the place of the mail only when there is nothing to show; a failed refetch
  // leaves the loaded body standing.
  if (!data && isError) return <ThreadLoadError onRetry={refetch} />;
  if (!data)
    return <Skeleton className="h-16 animate-none transition-opacity delay-200 starting:opacity-0" />;
  return (
    <>
      {!showsImages && (data.hasBlockedImages || hasFailedImage) && (
        <HiddenImagesBanner senderEmail={senderEmail} onShow={() => setIsShownOnce(true)} />
      )}
      <IsolatedHtml
        html={data.html}
        theme={theme}
        onPainted={() => markThreadOpenPainted(threadId)}
        onImageError={() => setHasFailedImage(!showsImages)}
      />
    </>
  );
}
