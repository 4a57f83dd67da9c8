import { openPlace } from "@core";
import { applyFormat, replaceRange, type TextEdit } from "../formatting";
import { type SlashCommandId, slashQueryAt } from "../mentions";

export interface CommandTools {
  commit: (edit: TextEdit) => void;
  openLink: () => void;
  openEmoji: () => void;
  chooseImages: () => void;
}

/** Does what a command says, in place of its letters. Text after the caret stays. */
export function runSlashCommand(id: SlashCommandId, edit: TextEdit, tools: CommandTools): void {
  const typed = slashQueryAt(edit.value, edit.start);
  if (!typed) return;
  const write = (text: string) => replaceRange(edit, typed.start, edit.start, text);
  const EFFECTS: Record<SlashCommandId, { edit: TextEdit; after?: () => void }> = {
    mention: { edit: write("@") },
    channel: { edit: write("#") },
    crewline: { edit: write("@crewline ") },
    schedule: { edit: write(""), after: () => openPlace({ kind: "scheduled", isNew: true }) },
    attach: { edit: write(""), after: tools.chooseImages },
    emoji: { edit: write(""), after: tools.openEmoji },
    // The running event still gives the focus to the text box; the dialog has to come after it.
    link: { edit: write(""), after: () => setTimeout(tools.openLink) },
    code: { edit: applyFormat(write(""), "codeblock") },
    quote: { edit: applyFormat(write(""), "quote") },
  };
  const effect = EFFECTS[id];
  tools.commit(effect.edit);
  effect.after?.();
}
