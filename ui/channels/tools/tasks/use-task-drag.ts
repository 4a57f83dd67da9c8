/*
 * Follows one dragged task from its source to the group it is dropped on, then calls move with
 * both. The dragged id and the group under the pointer are state, for drawing, and end clears
 * everything after a drop or a drag given up.
 */
import { type DragEvent, useRef, useState } from "react";

/** Carries a task from one group to another. */
export function useTaskDrag(move: (id: string, group: string) => void) {
  // A ref beside the state, so that a drop reads the id at once without waiting for a render.
  const carried = useRef<string | null>(null);
  const [dragged, setDragged] = useState<string | null>(null);
  const [target, setTarget] = useState<string | null>(null);
  const end = () => {
    carried.current = null;
    setDragged(null);
    setTarget(null);
  };

  return {
    dragged,
    target,
    /** For a row or card. */
    source: (id: string) => ({
      draggable: true,
      onDragStart({ dataTransfer }: DragEvent) {
        carried.current = id;
        setDragged(id);
        dataTransfer.effectAllowed = "move";
        dataTransfer.setData("text/plain", id);
      },
      onDragEnd: end,
    }),
    /** For a group that takes what is dropped on it. */
    place: (group: string) => ({
      onDragOver(event: DragEvent) {
        // Without this the browser would refuse the drop.
        event.preventDefault();
        event.dataTransfer.dropEffect = "move";
        setTarget(group);
      },
      onDragLeave({ currentTarget, relatedTarget }: DragEvent) {
        // Moving onto a child also fires dragleave, which must not clear the target.
        const isInside = relatedTarget instanceof Node && currentTarget.contains(relatedTarget);
        if (!isInside) setTarget((now) => (now === group ? null : now));
      },
      onDrop(event: DragEvent) {
        event.preventDefault();
        // Read before end clears it.
        const id = carried.current ?? event.dataTransfer.getData("text/plain");
        end();
        if (id) move(id, group);
      },
    }),
  };
}
