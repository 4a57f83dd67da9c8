import { bridge, useNewest } from "@core";
import type { HostReadiness } from "@shared/bridge";
import { useCallback, useEffect, useState } from "react";

export type ReadinessState = "checking" | HostReadiness["state"];

export const READINESS_NOTICE_TEXTS: Partial<Record<ReadinessState, string>> = {
  "not-installed": "Claude Code was not found on this computer. Install it to start a session here.",
  "needs-login":
    'Claude Code does not look signed in. Run "claude" in a terminal and sign in. You can still try to start a session.',
};

let asked: Promise<HostReadiness | undefined> | null = null;

/** Runs Claude Code once for all who ask at the same time. Nothing where nobody can say. */
export function askHostReadiness(): Promise<HostReadiness | undefined> {
  asked ??= (bridge()?.agentHostReadiness?.() ?? Promise.resolve(undefined))
    .catch(() => undefined)
    .finally(() => (asked = null));
  return asked;
}

/** Whether Claude Code is there and signed in, and the way to look again. What nobody can say counts as ready. */
export function useHostReadiness(): [state: ReadinessState, check: () => void] {
  const [state, setState] = useState<ReadinessState>("checking");
  const begin = useNewest();
  const check = useCallback(() => {
    const isNewest = begin();
    setState("checking");
    void askHostReadiness().then((answer) => {
      if (isNewest()) setState(answer?.state ?? "ready");
    });
  }, [begin]);
  useEffect(check, [check]);
  return [state, check];
}
