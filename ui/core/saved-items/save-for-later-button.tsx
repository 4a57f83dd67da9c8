/*
 * Shows a toggle that first looks up whether the thing is already saved, then creates or deletes
 * its entry when pressed. Lookup and presses share one counter: each calls `begin`, and an answer
 * changes the state only if nothing newer has begun. The entry's id is kept with the state,
 * because deleting needs it.
 */
import { Bookmark } from "lucide-react";
import { useEffect, useState } from "react";
import { useNewest } from "../data";
import { announce, Busy, failureText, Icon } from "../look";
import { type SavedItemKind, type SavedItemRef, savedItemMatcher } from "./saved-item";
import { createSavedItem, deleteSavedItem, findSavedItem } from "./saved-items-client";

export interface SaveForLaterButtonProps {
  kind: SavedItemKind;
  saveRef: SavedItemRef;
  className?: string;
}

interface Saving {
  state: "unknown" | "idle" | "saving" | "saved";
  /** The entry that stands for the thing. */
  itemId: string | null;
  error: string | null;
}

const UNKNOWN: Saving = { state: "unknown", itemId: null, error: null };
/**
 * Differs from `UNKNOWN` only in that the lookup has ended; both look unsaved, and a press in
 * either creates an entry.
 */
const IDLE: Saving = { ...UNKNOWN, state: "idle" };

/** Puts a message, a run or an approval aside, and takes it back. */
export function SaveForLaterButton({ kind, saveRef, className = "btn quiet" }: SaveForLaterButtonProps) {
  const [saving, setSaving] = useState(UNKNOWN);
  const { channelSlug, messageId, traceId, approvalId } = saveRef;
  // Text instead of the object, so a new but equal `saveRef` on each render starts no new lookup.
  // Message `m1` without a channel gives `message::m1::`.
  const identity = [kind, channelSlug, messageId, traceId, approvalId].map((part) => part ?? "").join(":");
  /** With each other thing and each press: an answer to an earlier one no longer concerns this button. */
  const begin = useNewest();

  // biome-ignore lint/correctness/useExhaustiveDependencies: the identity says all that matters of the reference
  useEffect(() => {
    const isNewest = begin();
    const settle = (next: Saving) => isNewest() && setSaving(next);
    setSaving(UNKNOWN);
    // A failed lookup shows no error and counts as not saved. If the thing was saved after all,
    // pressing finds out through `created`.
    findSavedItem(savedItemMatcher(kind, saveRef)).then(
      (item) => settle(item ? { state: "saved", itemId: item.id, error: null } : IDLE),
      () => settle(IDLE),
    );
  }, [identity]);

  const toggle = async () => {
    // `aria-disabled` does not stop clicks, so a second press during a request has to end here.
    if (saving.state === "saving") return;
    // Also outdates a lookup still under way, whose late answer would otherwise overwrite this
    // press.
    const isNewest = begin();
    const settle = (next: Saving) => isNewest() && setSaving(next);
    const { itemId } = saving;
    setSaving({ state: "saving", itemId, error: null });
    try {
      if (saving.state === "saved" && itemId) {
        await deleteSavedItem(itemId);
        settle(IDLE);
        announce("Removed from Later");
      } else {
        const { item, created } = await createSavedItem(kind, saveRef);
        settle({ state: "saved", itemId: item.id, error: null });
        // Spoken even when the button has moved on to another thing, since the entry was still
        // made; only `settle` is held back.
        announce(created ? "Saved to Later" : "Already saved to Later");
      }
    } catch (failure) {
      const error = failureText(failure, "Could not update Later");
      // Goes back to what was true before the press: a failed removal stays `saved` with its id,
      // so it can be tried again.
      settle({ state: saving.state === "saved" ? "saved" : "idle", itemId, error });
      announce("Could not update Later", "assertive");
    }
  };

  const isSaved = saving.state === "saved";
  const isSaving = saving.state === "saving";
  return (
    <>
      <button
        type="button"
        className={className}
        data-testid="save-for-later"
        aria-pressed={isSaved}
        aria-disabled={isSaving || undefined}
        onClick={() => void toggle()}
      >
        {isSaving ? <Busy /> : <Icon icon={Bookmark} style={isSaved ? { fill: "currentColor" } : undefined} />}
        {isSaved ? "Saved for later" : "Save for later"}
      </button>
      {saving.error && (
        <span className="tone-danger" role="alert">
          {saving.error}
        </span>
      )}
    </>
  );
}
