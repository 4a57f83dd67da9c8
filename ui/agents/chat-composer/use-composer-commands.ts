import { useChatThread } from "../chat-thread";
import { exportChat } from "./export-chat";
import { parseLocalCommand, type SlashCommand } from "./slash-commands";

export interface ComposerModes {
  planMode: boolean;
  onPlanModeChange: (on: boolean) => void;
  goalActive: boolean;
  /** Null gives the goal up. */
  onGoalChange: (condition: string | null) => void;
  goalStatusText: string;
  /** What the chat's surroundings do. */
  onSlashCommand?: (command: string) => void;
}

/** What the commands of the message box do, typed or picked from their menu. */
export function useComposerCommands(
  agentSlug: string,
  modes: ComposerModes,
  note: (text: string, ms?: number) => void,
) {
  const thread = useChatThread();
  const { planMode, onPlanModeChange, goalActive, onGoalChange, onSlashCommand } = modes;
  const goalStatus = modes.goalStatusText || "Goal active";

  const setPlanMode = (on: boolean) => {
    onPlanModeChange(on);
    note(on ? "Plan mode ON — read-only" : "Plan mode OFF");
  };

  /** Runs a typed command; false when the text is none. */
  const run = (text: string): boolean => {
    const command = parseLocalCommand(text);
    if (!command) return false;
    // A turn that it would start has to wait, so the text does as well.
    if ((command.kind === "plan-task" || command.kind === "goal") && thread.isBusy) return true;
    thread.setDraft("");
    switch (command.kind) {
      case "plan-toggle":
        setPlanMode(!planMode);
        break;
      case "plan-off":
        setPlanMode(false);
        break;
      case "plan-task":
        onPlanModeChange(true);
        thread.send(command.task);
        break;
      case "goal-status":
        note(goalActive ? goalStatus : "No active goal — try /goal <condition>", 4000);
        break;
      case "goal-clear":
        onGoalChange(null);
        note("Goal cleared");
        break;
      case "goal":
        onGoalChange(command.condition);
        thread.send(command.condition);
        break;
    }
    return true;
  };

  const pick = ({ command }: SlashCommand) => {
    if (command === "/goal") note(goalActive ? goalStatus : "Type /goal <condition> to start", 4000);
    else if (command === "/plan") setPlanMode(!planMode);
    else if (command === "/help") note("Commands: /goal, /plan, /new, /clear, /export, /tools, /help", 4000);
    else if (command === "/export") {
      exportChat(agentSlug, thread.state.getState().messages);
      note("Exported!", 2000);
    } else onSlashCommand?.(command);
  };

  return { run, pick };
}
