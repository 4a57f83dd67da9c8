import { bridge, takeAnswer } from "@core";
import { useEffect, useState } from "react";

/** Whether the agent's questions may break through "do not disturb". The host keeps the list. */
export function useDemotedAgent(slug: string): { demoted: boolean; toggle: () => void } {
  const [demoted, setDemoted] = useState(false);

  useEffect(() => {
    // An unknown state shows as the usual one.
    setDemoted(false);
    return takeAnswer(bridge()?.getDemotedAgents?.(), (slugs) => setDemoted(slugs.includes(slug)));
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
