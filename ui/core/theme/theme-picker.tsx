/*
 * Holds the picked colour and mode in one state, filled from storage, and lets an effect carry
 * them out, so that a click only has to set the state. That effect goes through `applyTheme`,
 * which changes the document's classes, stores both and tells the host. While the mode is "system"
 * it also listens for the system's own change. A second effect and a key handler close the panel.
 */
import { Monitor, Moon, Palette, Sun } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { IconButton } from "../look/icon-button";
import { mergeClassNames } from "../look/merge-class-names";
import { Segmented } from "../look/segmented";
import { applyTheme, readThemePrefs, THEME_COLORS } from "./theme";
import { systemDarkQuery } from "./theme-mode";
import "./theme-picker.css";

const MODES = [
  { value: "light", label: "Light", icon: Sun },
  { value: "dark", label: "Dark", icon: Moon },
  { value: "system", label: "System", icon: Monitor },
] as const;

export interface ThemePickerProps {
  placement?: "down-left" | "up-right";
}

/** The classic screens' choice of colour and mode. It stays open, so that several can be tried. */
export function ThemePicker({ placement = "down-left" }: ThemePickerProps) {
  const [open, setOpen] = useState(false);
  // Storage is read for the first drawing only; a later change there does not reach a picker that
  // is already mounted.
  const [{ themeId, mode }, setPrefs] = useState(readThemePrefs);
  const picker = useRef<HTMLDivElement>(null);

  useEffect(() => {
    // Runs on mounting too, so the stored choice takes effect before anybody opens the panel.
    applyTheme(themeId, mode);
    if (mode !== "system") return;
    const query = systemDarkQuery();
    const follow = () => applyTheme(themeId, "system");
    // `follow` keeps the colour of its own run. A new colour runs the effect again, and the
    // clean-up takes the old listener away, which would otherwise bring the old colour back.
    query?.addEventListener("change", follow);
    return () => query?.removeEventListener("change", follow);
  }, [themeId, mode]);

  useEffect(() => {
    if (!open) return;
    const closeOutside = ({ target }: MouseEvent) => {
      // The toggle lies inside `picker`, so a press on it is left to its click. Closed here first,
      // the panel would be opened again by that click.
      if (!(target instanceof Node && picker.current?.contains(target))) setOpen(false);
    };
    document.addEventListener("mousedown", closeOutside);
    return () => document.removeEventListener("mousedown", closeOutside);
  }, [open]);

  const closeByKey = (event: React.KeyboardEvent) => {
    // With the panel closed, Escape goes on to what surrounds the picker; with it open, the key is
    // used up here.
    if (event.key !== "Escape" || !open) return;
    event.stopPropagation();
    setOpen(false);
    // The first button is the toggle. The focused control may vanish with the panel, so the focus
    // needs a place that stays.
    picker.current?.querySelector("button")?.focus();
  };

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it hears the Escape of the controls inside
    <div ref={picker} className="theme-picker" onKeyDown={closeByKey}>
      <IconButton
        icon={Palette}
        label="Change theme"
        title="Change theme"
        tooltip={false}
        aria-haspopup="true"
        aria-expanded={open}
        onClick={() => setOpen(!open)}
      />
      {open && (
        <div className={mergeClassNames("theme-panel", placement === "up-right" && "up-right")}>
          <h3 className="meta">Colors</h3>
          <div className="theme-colors">
            {THEME_COLORS.map(({ id, label, swatch }) => (
              <button
                key={id}
                type="button"
                className="theme-color"
                aria-pressed={id === themeId}
                onClick={() => setPrefs({ themeId: id, mode })}
              >
                <span className="theme-swatch" style={{ background: swatch }} />
                {label}
              </button>
            ))}
          </div>
          <h3 className="meta">Mode</h3>
          <Segmented
            label="Mode"
            options={MODES}
            value={mode}
            onChange={(chosen) => setPrefs({ themeId, mode: chosen })}
          />
        </div>
      )}
    </div>
  );
}
