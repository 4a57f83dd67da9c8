import { mergeClassNames } from "@core";
import { type DragEvent, type ReactNode, useState } from "react";
import type { Composer } from "./use-composer";
import "./composer.css";

interface ComposerFrameProps {
  composer: Composer;
  className?: string;
  children: ReactNode;
}

const holdsFiles = ({ dataTransfer }: DragEvent) => dataTransfer.types.includes("Files");

/** The field around everything. Images can be dropped on it. */
export function ComposerFrame({ composer: { connected, attach }, className, children }: ComposerFrameProps) {
  const [over, setOver] = useState(false);
  const onDragOver = (event: DragEvent) => {
    if (!holdsFiles(event)) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = connected ? "copy" : "none";
    setOver(connected);
  };
  const onDragLeave = ({ currentTarget, relatedTarget }: DragEvent) => {
    // Moving on to something within the field leaves nothing.
    if (!(relatedTarget instanceof Node && currentTarget.contains(relatedTarget))) setOver(false);
  };
  const onDrop = (event: DragEvent) => {
    setOver(false);
    if (!holdsFiles(event)) return;
    event.preventDefault();
    if (connected) attach([...event.dataTransfer.files]);
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: what can be dropped can also be chosen and pasted
    <div
      className={mergeClassNames("composer", over && "drop", className)}
      onDragOver={onDragOver}
      onDragLeave={onDragLeave}
      onDrop={onDrop}
    >
      {children}
    </div>
  );
}
