/*
 * Keeps the choice between the classic and the new layout in local storage, on the root element
 * and in React state. A choice is stored first, then put on the document, then told to the hooks
 * of the same page by a window event.
 */
import type { UiMode } from "@shared/bridge";
import { useEffect, useState } from "react";
import { localStore } from "./page-storage";

const UI_MODE_KEY = "qor:ui-mode";
const UI_MODE_EVENT = "qor:ui-mode-change";

/**
 * Anything but a stored "classic" gives "new", so a page with nothing stored starts there.
 */
export const getUiMode = (): UiMode => (localStore.get(UI_MODE_KEY) === "classic" ? "classic" : "new");

export function applyUiModeAttribute(mode: UiMode): void {
  document.documentElement.dataset["uiMode"] = mode;
}

export function setUiMode(mode: UiMode): void {
  localStore.set(UI_MODE_KEY, mode);
  applyUiModeAttribute(mode);
  window.dispatchEvent(new CustomEvent(UI_MODE_EVENT, { detail: mode }));
}

/** The layout in force, also when another screen or window changes it. */
export function useUiMode(): [UiMode, (mode: UiMode) => void] {
  const [mode, setMode] = useState(getUiMode);

  useEffect(() => applyUiModeAttribute(mode), [mode]);
  useEffect(() => {
    const onChange = (event: Event) =>
      setMode(event instanceof CustomEvent && event.detail === "new" ? "new" : "classic");
    // Browsers fire `storage` only in the other windows, which the custom event can't reach.
    const onStorage = (event: StorageEvent) => event.key === UI_MODE_KEY && setMode(getUiMode());
    window.addEventListener(UI_MODE_EVENT, onChange);
    window.addEventListener("storage", onStorage);
    return () => {
      window.removeEventListener(UI_MODE_EVENT, onChange);
      window.removeEventListener("storage", onStorage);
    };
  }, []);

  const choose = (next: UiMode) => {
    setMode(next);
    setUiMode(next);
  };
  return [mode, choose];
}
