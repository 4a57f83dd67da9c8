import { bridge } from "@core";
import { useEffect, useState } from "react";

/** Whether the agent's questions may break through "do not disturb". The host keeps the list. */
export function useDemotedAgent(slug: string): { demoted: boolean; toggle: () => void } {
  const [demoted, setDemoted] = useState(false);

  useEffect(() => {
    let shown = true;
    setDemoted(false);
    bridge()
      ?.getDemotedAgents?.()
      .then((slugs) => shown && setDemoted(slugs.includes(slug)))
      // An unknown state shows as the usual one.
      .catch(() => undefined);
    return () => {
      shown = false;
    };
  }, [slug]);

  const toggle = () => {
    const next = !demoted;
    setDemoted(next);
    const saved = bridge()?.setAgentDemoted?.(slug, next) ?? Promise.resolve({ ok: false });
    void saved
      .catch(() => ({ ok: false }))
      .then(({ ok }) => {
        if (!ok) setDemoted(!next);
      });
  };
  return { demoted, toggle };
}
