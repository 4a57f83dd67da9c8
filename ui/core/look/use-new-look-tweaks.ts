import { useCallback, useEffect, useState } from "react";
import { localStore } from "../session/page-storage";
import { chatPrefAttributes, redrawMessageLabels, setMessageClockPrefs } from "./message-display";
import { isFontChosen, type NewLookTweaks, parseNewLookTweaks, serialiseNewLookTweaks, withTweak } from "./tweaks";

const STORAGE_KEY = "qor:newlook-tweaks";

const reducedMotionQuery = () => window.matchMedia?.("(prefers-reduced-motion: reduce)");

export function prefersReducedMotion(): boolean {
  try {
    return reducedMotionQuery()?.matches ?? false;
  } catch {
    return false;
  }
}

/** Without a storage the choice holds for as long as the screen is open. */
function storeTweaks(tweaks: NewLookTweaks, choosesFont: boolean) {
  const fontChosen = choosesFont || isFontChosen(localStore.get(STORAGE_KEY));
  localStore.set(STORAGE_KEY, serialiseNewLookTweaks(tweaks, fontChosen));
}

export type SetTweak = <K extends keyof NewLookTweaks>(key: K, value: NewLookTweaks[K]) => void;

/**
 * The user's choices and their setter. Each screen that uses it holds its own copy, read when it opens, and keeps the
 * document's motion and link attributes in step.
 */
export function useNewLookTweaks(): [NewLookTweaks, SetTweak] {
  const [tweaks, setTweaks] = useState(() => parseNewLookTweaks(localStore.get(STORAGE_KEY)));
  setMessageClockPrefs(tweaks.clock, tweaks.nameDisplay);

  useEffect(() => {
    const apply = () => {
      for (const [name, value] of Object.entries(chatPrefAttributes(tweaks, prefersReducedMotion()))) {
        if (value === undefined) document.documentElement.removeAttribute(name);
        else document.documentElement.setAttribute(name, value);
      }
    };
    apply();
    redrawMessageLabels();
    const query = reducedMotionQuery();
    query?.addEventListener("change", apply);
    return () => query?.removeEventListener("change", apply);
  }, [tweaks]);

  const setTweak = useCallback<SetTweak>(
    (key, value) => {
      const changed = withTweak(tweaks, key, value);
      storeTweaks(changed, key === "font");
      setTweaks(changed);
    },
    [tweaks],
  );
  return [tweaks, setTweak];
}
