import { type AgentConfig, runWhenVisibleAfter } from "@core";
import { useEffect, useLayoutEffect, useRef } from "react";
import { noteShown, type ShownPlace, takeLostPlace } from "./page-trace";
import { placeOf } from "./shell-history";
import { isOssenShown, type Selection, type ShellSelection } from "./use-shell-selection";

function shownOf(selection: Selection, activeAgent: AgentConfig | null): ShownPlace {
  const { view, activity, ossen } = selection;
  const isOssen = isOssenShown(selection, activeAgent);
  const isChat = view === "home" && !activity && !isOssen;
  return {
    ...placeOf(selection, activeAgent),
    activityTab: activity,
    ossenId: isOssen ? (ossen.startedId ?? ossen.conversationId) : null,
    ossenTitle: ossen.title,
    projectId: isChat ? selection.projectId : null,
    conversationId: isChat ? (selection.startedId ?? selection.conversationId) : null,
  };
}

/**
 * Whoever was in the shell when the page was loaded anew, or crashed, is there again, unless something else was opened
 * meanwhile. `isListed`: the agents and channels are known, which takes until there is a connection.
 */
export function useReturnAfterReload(shell: ShellSelection, activeAgent: AgentConfig | null, isListed: boolean): void {
  const { selection, selections } = shell;
  /** The place that is still to come, and the selection that it may take the place of. */
  const lost = useRef<{ place: ShownPlace; selection: number } | null>(null);

  useLayoutEffect(() => {
    const place = takeLostPlace();
    if (place) lost.current = { place, selection: selections.current() };
  }, [selections]);

  // Before anybody sees what the shell begins with, and types there.
  // biome-ignore lint/correctness/useExhaustiveDependencies: when the shell appears, and again when more can be found
  useLayoutEffect(() => {
    const comeBack = () => {
      const { current } = lost;
      if (!current || selections.current() !== current.selection) return;
      const { place } = current;
      shell.restore(place);
      if (place.activityTab) shell.openActivity(place.activityTab);
      if (place.ossenId) shell.openOssenSession(place.ossenId, place.ossenTitle);
      if (place.projectId) shell.openProject(place.projectId);
      if (place.conversationId) shell.setConversation(place.conversationId);
      current.selection = selections.current();
    };
    // A channel that opens counts as read.
    if (document.visibilityState !== "visible") return runWhenVisibleAfter(comeBack, 0, document);
    comeBack();
    return;
  }, [isListed]);

  const shown = shownOf(selection, activeAgent);
  const shownText = JSON.stringify(shown);
  // biome-ignore lint/correctness/useExhaustiveDependencies: when any part of it has changed
  useEffect(() => {
    const { current } = lost;
    if (current?.selection === selections.current() && JSON.stringify(current.place) !== shownText) return;
    lost.current = null;
    noteShown(shown);
  }, [shownText]);
}
