import { perUser, useNewest } from "@core";
import type { ViewBounds, ViewMountResult } from "@shared/bridge";
import { type RefObject, useCallback, useEffect, useLayoutEffect, useRef, useState } from "react";
import {
  hideTool,
  mountTool,
  onToolState,
  placeTool,
  reloadTool,
  showToolPage,
  type ToolName,
  toolAddress,
} from "./tool-views";

export interface EmbeddedTool {
  status: "loading" | "ready" | "empty" | "failed";
  /** Why it failed. */
  failure: string;
  /** Why the user has to sign in by themselves; null when they are signed in. */
  signInReason: string | null;
  retry: () => void;
  /** Opens another page of the tool. */
  show: (route: string) => void;
  /** Opens it anew, where its address or the way to sign in has changed. */
  open: (secret?: string) => void;
}

type Shown = Pick<EmbeddedTool, "status" | "failure" | "signInReason">;

/** To which page of each tool its bar has led: opened at another one, it would lose what was begun there. */
const lastPages = perUser(new Map<ToolName, string>());
export const lastPageOf = (tool: ToolName): string | undefined => lastPages.get(tool);

const LOADING: Shown = { status: "loading", failure: "", signInReason: null };
/** What was said of the sign-in stands until the next answer. */
const stillLoading = ({ signInReason }: Shown): Shown => ({ ...LOADING, signInReason });

function boundsOf(place: HTMLElement | null): ViewBounds {
  const { x, y, width, height } = place?.getBoundingClientRect() ?? { x: 0, y: 0, width: 0, height: 0 };
  return { x, y, width, height };
}

/** The host tells nothing of how n8n's page loads, but the sign-in before it may have found nobody there. */
function failureOf(tool: ToolName, result: ViewMountResult): string | null {
  if (!result.ok) return result.error ?? "";
  const isSilent = tool === "n8n" && result.reason?.includes("(HTTP 0)");
  return isSilent ? `Nothing answers at ${toolAddress(tool)}.` : null;
}

/** Keeps a tool's view over its place in the page, for as long as the panel stands. */
export function useEmbeddedTool(tool: ToolName, place: RefObject<HTMLElement | null>): EmbeddedTool {
  const [shown, setShown] = useState(LOADING);
  const begin = useNewest();
  /** The host has said so. */
  const isLoading = useRef(false);
  /** A page from before may still report; nothing of it is shown. */
  const isRefused = useRef(false);

  const take = useCallback(
    async (answer: Promise<ViewMountResult>) => {
      const isNewest = begin();
      const result = await answer;
      if (!isNewest()) return;
      const failure = failureOf(tool, result);
      isRefused.current = failure !== null;
      if (failure !== null) {
        hideTool(tool);
        setShown({ status: "failed", failure, signInReason: null });
        return;
      }
      const signInReason = result.ok && result.sso === false ? (result.reason ?? "") : null;
      setShown((now) => ({
        ...now,
        // A page that is still there from the last time is shown at once, and nothing is said of it.
        status: now.status === "loading" && !isLoading.current ? "ready" : now.status,
        signInReason,
      }));
    },
    [tool, begin],
  );
  const open = useCallback(
    (secret?: string) => {
      isLoading.current = false;
      isRefused.current = false;
      setShown(stillLoading);
      void take(mountTool(tool, { rect: boundsOf(place.current), route: lastPageOf(tool), secret }));
    },
    [tool, place, take],
  );

  useEffect(() => {
    const stop = onToolState(tool, ({ status, code, desc }) => {
      if (isRefused.current) return;
      // It would lie over the words that say so.
      if (status === "failed") hideTool(tool);
      isLoading.current = status === "loading";
      const failure = [desc, code !== undefined && `(${code})`].filter(Boolean).join(" ");
      setShown((now) => ({ ...now, status, failure }));
    });
    open();
    return () => {
      stop();
      hideTool(tool);
    };
  }, [tool, open]);

  useLayoutEffect(() => {
    const element = place.current;
    if (!element) return;
    const follow = () => placeTool(tool, boundsOf(element));
    const observer = new ResizeObserver(follow);
    observer.observe(element);
    window.addEventListener("resize", follow);
    return () => {
      observer.disconnect();
      window.removeEventListener("resize", follow);
    };
  }, [tool, place]);

  const retry = useCallback(() => {
    if (shown.status === "failed") return open();
    setShown(stillLoading);
    const reloaded = reloadTool(tool);
    // Whether n8n is there is told only to whoever opens it, and that leaves a page that works as it is.
    void take(tool === "n8n" ? reloaded.then(() => mountTool(tool, { rect: boundsOf(place.current) })) : reloaded);
  }, [shown.status, tool, place, open, take]);

  const show = (route: string) => {
    lastPages.set(tool, route);
    showToolPage(tool, route);
  };
  return { ...shown, open, retry, show };
}
