import { userStorage } from "@core";
import { useSyncExternalStore } from "react";
import { type ChannelDraft, DRAFTS_CHANGED_EVENT, filterDraftsForChannels, listSavedDrafts } from "../../../channels";

/** Storage that is blocked holds no drafts. */
function readDrafts(): ChannelDraft[] {
  try {
    return listSavedDrafts(userStorage());
  } catch {
    return [];
  }
}

const orderOfDrafts = () => JSON.stringify(readDrafts().map(({ key }) => key));

function subscribe(listener: () => void) {
  const names = [DRAFTS_CHANGED_EVENT, "storage"];
  for (const name of names) window.addEventListener(name, listener);
  return () => {
    for (const name of names) window.removeEventListener(name, listener);
  };
}

/**
 * The saved drafts for channels that the user has, or all while nobody knows which these are. A draft that comes, goes or
 * moves up draws the caller again; each letter that is typed into one does not.
 */
export function useChannelDrafts(knownSlugs: ReadonlySet<string> | null): ChannelDraft[] {
  useSyncExternalStore(subscribe, orderOfDrafts);
  return knownSlugs ? filterDraftsForChannels(readDrafts(), knownSlugs) : readDrafts();
}
