import { type RefObject, useEffect } from "react";
import { useLatest } from "../use-latest";

export interface FileChooserProps {
  /** Opened by a click on it. */
  chooser: RefObject<HTMLInputElement | null>;
  accept: string;
  multiple?: boolean;
  label?: string;
  /** Without any, its user has left the dialog. */
  onChoose: (files: File[]) => void;
}

/**
 * The system's dialog for files. It doesn't hold its user up: what they choose after they have gone to another screen
 * arrives where the dialog was opened.
 */
export function FileChooser({ chooser, accept, multiple, label, onChoose }: FileChooserProps) {
  const latest = useLatest(onChoose);
  useEffect(() => {
    const input = chooser.current;
    if (!input) return;
    // React hears nothing of an element that has gone from the page.
    input.onchange = () => {
      const files = [...(input.files ?? [])];
      // Else the same file could not be chosen again.
      input.value = "";
      latest.current(files);
    };
    input.oncancel = () => latest.current([]);
  }, [chooser]);
  return <input ref={chooser} type="file" hidden accept={accept} multiple={multiple} aria-label={label} />;
}
