interface SystemNotification {
  title: string;
  body: string;
  /** Takes the place of an earlier one with the same tag. */
  tag: string;
  onOpen(): void;
}

/** Shows something outside of the page, where the user has allowed it. */
export function showNotification({ title, body, tag, onOpen }: SystemNotification) {
  if (!("Notification" in window) || Notification.permission !== "granted") return;
  try {
    const notification = new Notification(title, { body, tag });
    notification.onclick = () => {
      window.focus();
      onOpen();
      notification.close();
    };
  } catch {
    // Some phones have notifications for installed apps alone.
  }
}

export const notificationPermission = () =>
  "Notification" in window ? Notification.permission : "unsupported";

export const askNotificationPermission = () => Notification.requestPermission();
