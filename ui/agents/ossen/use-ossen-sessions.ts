import { requestJson, safePath, useLoaded, useLooksAgain } from "@core";
import { useEffect, useRef } from "react";
import { parseOssenSessions } from "./ossen-session";

/** Ossen's sessions. They load again with each new chat, and when a reply has ended: titles and times have changed. */
export function useOssenSessions(agentId: string, refreshToken: number, live: boolean) {
  const { value, reload } = useLoaded(agentId, async (id, signal) =>
    parseOssenSessions(await requestJson(safePath`/api/conversations/agent/${id}`, { signal })),
  );
  const before = useRef({ refreshToken, live });
  useEffect(() => {
    const { refreshToken: lastToken, live: wasLive } = before.current;
    before.current = { refreshToken, live };
    if (refreshToken !== lastToken || (wasLive && !live)) void reload({ quiet: true });
  }, [refreshToken, live, reload]);
  useLooksAgain(() => void reload({ quiet: true }));
  return value;
}
