import { type PaneLayout, takeAnswer, tellGone } from "@core";
import { useEffect, useState } from "react";
import { useSearchParams } from "react-router";
import type { ScheduledTask } from "./scheduled-records";

/** What stands in the detail: a task of the list, or the form for a new one. The address may name either. */
export function useScheduledSelection(
  tasks: ScheduledTask[] | undefined,
  layout: PaneLayout,
  reload: () => Promise<void>,
) {
  const [query, setQuery] = useSearchParams();
  const wantedId = query.get("task");
  const wantsNew = query.get("new") === "1";
  const [selectedId, setSelectedId] = useState(wantedId);
  const [isCreating, setCreating] = useState(wantsNew);
  const [isOpen, setOpen] = useState(wantsNew || wantedId !== null);

  useEffect(() => {
    if (!wantsNew && !wantedId) return;
    setCreating(wantsNew);
    if (!wantsNew) setSelectedId(wantedId);
    setOpen(true);
  }, [wantsNew, wantedId]);

  // One that the list lacks may have been made since.
  const [lookedForId, setLookedForId] = useState<string | null>(null);
  const hasTasks = tasks !== undefined;
  const lists = (id: string) => tasks?.some((task) => task.id === id);
  // biome-ignore lint/correctness/useExhaustiveDependencies: whoever deletes the task knows that it is gone
  useEffect(() => {
    if (hasTasks && wantedId && !lists(wantedId)) return takeAnswer(reload(), () => setLookedForId(wantedId));
  }, [hasTasks, wantedId]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the same
  useEffect(() => {
    if (!lookedForId) return;
    setLookedForId(null);
    if (lists(lookedForId)) setSelectedId(lookedForId);
    else tellGone("The scheduled task");
  }, [lookedForId]);

  const isListed = tasks?.some(({ id }) => id === selectedId);
  if (tasks && !isCreating && !isListed) {
    const standIn = layout === "split" ? (tasks[0]?.id ?? null) : null;
    if (selectedId !== standIn) setSelectedId(standIn);
    // Nothing is left to show in the list's place.
    if (isOpen && standIn === null) setOpen(false);
  }

  const clearAddress = () => setQuery({}, { replace: true });
  return {
    selectedId,
    isCreating,
    channel: query.get("channel"),
    showsList: layout === "split" || !isOpen,
    showsDetail: layout === "split" || isOpen,
    open(id: string) {
      setCreating(false);
      setSelectedId(id);
      setOpen(true);
      clearAddress();
    },
    create() {
      setCreating(true);
      setOpen(true);
    },
    /** Back to the list. */
    close() {
      setCreating(false);
      setOpen(false);
      clearAddress();
    },
    forget() {
      setSelectedId(null);
      setOpen(false);
    },
  };
}
