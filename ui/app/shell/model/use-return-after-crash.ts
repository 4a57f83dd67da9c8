import { type AgentConfig, runWhenVisibleAfter } from "@core";
import { useEffect } from "react";
import { noteShown, takeLostPlace } from "./crash-trace";
import { placeOf } from "./shell-history";
import { isOssenShown, type ShellSelection } from "./use-shell-selection";

/** Whoever was in the shell when the page crashed is there again, unless something else was opened meanwhile. */
export function useReturnAfterCrash(shell: ShellSelection, activeAgent: AgentConfig | null): void {
  const { selection, selections, restore, openOssenSession } = shell;
  const { ossen } = selection;
  const { view, activity, channelSlug, agentSlug } = placeOf(selection, activeAgent);
  const ossenId = isOssenShown(selection, activeAgent) ? (ossen.startedId ?? ossen.conversationId) : null;

  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when the shell appears
  useEffect(() => {
    const place = takeLostPlace();
    if (!place) return;
    const begun = selections.current();
    const comeBack = () => {
      if (selections.current() !== begun) return;
      restore(place);
      if (place.ossenId) openOssenSession(place.ossenId, "");
    };
    // A channel that opens counts as read.
    return runWhenVisibleAfter(comeBack, 0, document);
  }, []);

  useEffect(() => {
    noteShown({ view, activity, channelSlug, agentSlug, ossenId });
  }, [view, activity, channelSlug, agentSlug, ossenId]);
}
