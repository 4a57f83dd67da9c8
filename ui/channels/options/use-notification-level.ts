import { useCallback, useEffect, useRef, useState } from "react";
import { type NotificationLevel, readNotificationLevel, setChannelNotificationLevel } from "./notification-level";

/** What a channel notifies about. A choice shows at once; when it cannot be stored, what is stored shows again. */
export function useNotificationLevel(slug: string) {
  const [level, setLevel] = useState<NotificationLevel>("all");
  const shown = useRef(slug);

  const refresh = useCallback(async () => {
    const stored = await readNotificationLevel(slug);
    if (stored && shown.current === slug) setLevel(stored);
  }, [slug]);
  useEffect(() => {
    shown.current = slug;
    setLevel("all");
    void refresh();
  }, [slug, refresh]);

  const choose = (next: NotificationLevel) => {
    setLevel(next);
    setChannelNotificationLevel(slug, next).catch(() => {
      setLevel(level);
      return refresh();
    });
  };
  return { level, choose, refresh };
}
