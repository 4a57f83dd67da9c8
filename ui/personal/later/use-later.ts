import {
  announce,
  deleteSavedItem,
  failureText,
  listSavedItems,
  type SavedItem,
  type SavedItemStatus,
  updateSavedItem,
  useLatest,
  usePages,
} from "@core";
import { useState } from "react";
import { bySavedTime, laterTab } from "./later-texts";

const loadTab = async (status: SavedItemStatus, cursor: string | null) => {
  const { items, nextCursor } = await listSavedItems({ status, cursor });
  return { items, next: nextCursor };
};

const withReason = (text: string, failure: unknown) => `${text}: ${failureText(failure, "request failed")}`;

/** The entries of one tab. Each action shows at once, and is taken back when the engine refuses it. */
export function useLater() {
  const [status, setStatus] = useState<SavedItemStatus>("in_progress");
  const [banner, setBanner] = useState<string | null>(null);
  const pages = usePages(status, {
    load: loadTab,
    failure: "Could not load Later",
    moreFailure: "Could not load more",
  });
  const { change, clearMoreError } = pages;
  const shown = useLatest(status);

  const begin = () => {
    setBanner(null);
    clearMoreError();
  };
  const fail = (text: string, failure: unknown) => {
    setBanner(withReason(text, failure));
    announce(text, "assertive");
  };

  /** Takes the entry out of the list while the engine does the same. */
  const takeAway = async (item: SavedItem, send: () => Promise<unknown>, done: string, failed: string) => {
    begin();
    change((items) => items.filter(({ id }) => id !== item.id));
    try {
      await send();
      announce(done);
    } catch (failure) {
      // Another tab may be on screen by now; the entry is no part of that.
      if (shown.current === item.status) {
        change((items) => (items.some(({ id }) => id === item.id) ? items : [...items, item].sort(bySavedTime)));
      }
      fail(failed, failure);
    }
  };

  return {
    ...pages,
    status,
    banner: banner ?? pages.moreError,
    choose(next: SavedItemStatus) {
      begin();
      setStatus(next);
    },
    move: (item: SavedItem, to: SavedItemStatus) =>
      takeAway(
        item,
        () => updateSavedItem(item.id, { status: to }),
        `Moved to ${laterTab(to).label}`,
        "Could not move the item",
      ),
    remove: (item: SavedItem) =>
      takeAway(item, () => deleteSavedItem(item.id), "Removed from Later", "Could not remove the item"),
    /** Rejects when the note was not saved, so that its text stays in the field. */
    async note(item: SavedItem, note: string | null) {
      const put = (next: SavedItem) => change((items) => items.map((old) => (old.id === item.id ? next : old)));
      begin();
      put({ ...item, note });
      try {
        put(await updateSavedItem(item.id, { note }));
        announce("Note saved");
      } catch (failure) {
        put(item);
        fail("Could not save the note", failure);
        throw failure;
      }
    },
  };
}
