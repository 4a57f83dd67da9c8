import { type CSSProperties, type ReactNode, useLayoutEffect, useRef } from "react";
import { createPortal } from "react-dom";
import { useIsDarkTheme } from "../theme/use-is-dark-theme";
import { getOverlayRoot } from "./overlay-root";

const SKIN_ROOT = ".tq:not([data-overlay-wrapper])";

/** What the user has chosen, as the screen's root has it. */
const skinStyle = (skin: HTMLElement | null): CSSProperties =>
  skin ? Object.fromEntries([...skin.style].map((name) => [name, skin.style.getPropertyValue(name)])) : {};

/** Draws its children above the page, in the skin of the screen that is open. */
export function OverlayPortal({ children }: { children: ReactNode }) {
  const wrapper = useRef<HTMLDivElement>(null);
  const dark = useIsDarkTheme();

  useLayoutEffect(() => {
    const skin = document.querySelector<HTMLElement>(SKIN_ROOT);
    const target = wrapper.current;
    if (!skin || !target) return;
    const follow = () => {
      const accent = skin.getAttribute("data-accent");
      if (accent === null) target.removeAttribute("data-accent");
      else target.setAttribute("data-accent", accent);
      target.style.cssText = `display: contents; ${skin.style.cssText}`;
      target.classList.toggle("classic", skin.classList.contains("classic"));
    };
    follow();
    const observer = new MutationObserver(follow);
    observer.observe(skin, { attributes: true, attributeFilter: ["data-accent", "style", "class"] });
    return () => observer.disconnect();
  }, []);

  return createPortal(
    <div
      ref={wrapper}
      className="tq"
      data-overlay-wrapper=""
      data-theme={dark ? "dark" : "light"}
      // From the first moment on: what is placed beside something measures itself before this follows the skin.
      style={{ ...skinStyle(document.querySelector<HTMLElement>(SKIN_ROOT)), display: "contents" }}
    >
      {children}
    </div>,
    getOverlayRoot(),
  );
}
