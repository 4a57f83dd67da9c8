/*
 * Loads the directory page by page for one type and query. A change of either aborts the running
 * search and starts again from the first page. Pages gather in state unfiltered, and members are
 * taken out on each render, so a changed memberIds needs no new request.
 */
import { failureText, requestJson } from "@core";
import { useCallback, useEffect, useRef, useState } from "react";
import {
  buildPeopleDirectoryUrl,
  type DirectoryPerson,
  excludeExistingMembers,
  mergeDirectoryMembers,
  parsePeopleDirectoryPage,
} from "./people-directory";

interface DirectoryState {
  items: DirectoryPerson[];
  /** Null when there is no further page. */
  cursor: string | null;
  loading: boolean;
  error: string | null;
}

const LOADING: DirectoryState = { items: [], cursor: null, loading: true, error: null };

/** Who can be added to a channel: the directory without those who are there already. */
export function usePeopleDirectory(type: DirectoryPerson["type"], query: string, memberIds: readonly string[]) {
  const [state, setState] = useState(LOADING);
  const search = useRef(new AbortController());

  const load = useCallback(
    async (cursor: string | null) => {
      // Taken before the request, because search.current may belong to a newer search by the time
      // the answer comes.
      const { signal } = search.current;
      // Without a cursor this is a new search, so the former results go; with one, they stay while
      // more are loading.
      setState((before) => (cursor ? { ...before, loading: true, error: null } : LOADING));
      try {
        const page = await requestJson(buildPeopleDirectoryUrl({ q: query, type, cursor }), {
          signal,
          failure: "Could not load the directory",
          parse: parsePeopleDirectoryPage,
        });
        // Keeps a late answer from mixing its people into the results of the next search.
        if (signal.aborted) return;
        setState(({ items }) => ({
          items: mergeDirectoryMembers(items, page),
          cursor: page.nextCursor,
          loading: false,
          error: null,
        }));
      } catch (failure) {
        // Items and cursor stay, so loadMore can ask for the same page again while people are
        // listed.
        if (!signal.aborted) setState((before) => ({ ...before, loading: false, error: failureText(failure) }));
      }
    },
    [type, query],
  );
  useEffect(() => {
    const leave = new AbortController();
    search.current = leave;
    void load(null);
    return () => leave.abort();
  }, [load]);

  const { items, cursor, loading, error } = state;
  const people = excludeExistingMembers(items, memberIds);
  // A page that holds only members would look like the end.
  const isPageOfMembers = !loading && !error && cursor !== null && people.length === 0;
  useEffect(() => {
    if (isPageOfMembers) void load(cursor);
  }, [isPageOfMembers, cursor, load]);

  return {
    people,
    loading: loading || isPageOfMembers,
    error,
    loadMore: cursor !== null && !loading && people.length > 0 ? () => void load(cursor) : undefined,
  };
}
