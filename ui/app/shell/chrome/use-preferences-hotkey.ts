import { getOverlayRoot } from "@core";
import { useCallback, useEffect, useState } from "react";

export interface PreferencesHotkey {
  open: boolean;
  /** Gets the focus when the preferences close. */
  trigger: HTMLElement | null;
  openPrefs: () => void;
  closePrefs: () => void;
}

/** Ctrl or Cmd with the comma, and nothing else. */
export const isPreferencesShortcut = (
  event: Pick<KeyboardEvent, "key" | "ctrlKey" | "metaKey" | "altKey" | "shiftKey">,
) => event.key === "," && (event.ctrlKey || event.metaKey) && !event.altKey && !event.shiftKey;

/** What holds the focus now, unless it is about to go: then the button that leads to the same place. */
function focusReturnTarget(): HTMLElement | null {
  const focused = document.activeElement;
  const isInPanel = Boolean(focused?.closest(".tq-tweaks"));
  const isPassing = isInPanel || focused === document.body || getOverlayRoot().contains(focused);
  if (focused instanceof HTMLElement && !isPassing) return focused;
  return document.querySelector<HTMLElement>(isInPanel ? ".rail-foot .rail-btn" : ".tq-tb-avatar");
}

export function usePreferencesHotkey(): PreferencesHotkey {
  const [opened, setOpened] = useState<Pick<PreferencesHotkey, "trigger"> | null>(null);

  const openPrefs = useCallback(() => {
    const trigger = focusReturnTarget();
    // Pressed once more, the keys come from within the preferences.
    setOpened((before) => before ?? { trigger });
  }, []);
  const closePrefs = useCallback(() => setOpened(null), []);

  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => {
      if (!isPreferencesShortcut(event)) return;
      event.preventDefault();
      openPrefs();
    };
    window.addEventListener("keydown", onKeyDown);
    return () => window.removeEventListener("keydown", onKeyDown);
  }, [openPrefs]);

  return { open: opened !== null, trigger: opened?.trigger ?? null, openPrefs, closePrefs };
}
