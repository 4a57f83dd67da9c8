/*
 * Shows the face and name of whoever changed a canvas last, and words the canvas's age.
 */
import { AgentRing, Avatar, ageText } from "@core";
import type { Canvas } from "./canvas";

export interface Actor {
  kind: "agent" | "human";
  label: string;
}

/** Who has changed a canvas last. */
export function LastEditor({ canvas, actor }: { canvas: Canvas; actor: Actor }) {
  const isAgent = actor.kind === "agent";
  // With an empty label the kind stands in, so a nameless agent reads "AI".
  const name = actor.label || (isAgent ? "AI" : "human");
  const Face = isAgent ? AgentRing : Avatar;
  return (
    <>
      <Face id={canvas.last_edited_by} name={name} size="sm" />
      <span className={isAgent ? "mono cut" : "cut"}>{name}</span>
    </>
  );
}

export const formatCanvasAge = ({ updated_at }: Canvas, now?: number): string => ageText(updated_at, now);
