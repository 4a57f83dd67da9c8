/*
 * Joins the message box with its menus, attachments, mode and model controls. Draft and files
 * belong to the chat thread, while the open menu is local state. Each edit goes to the thread and
 * decides anew whether a mention is being typed; keys reach the menu first and otherwise edit or
 * send. Both menus share one row format and one pick function, which tells them apart by the
 * menu's kind.
 */
import { type AgentConfig, AgentRing, IconButton } from "@core";
import { ArrowUp, AtSign, Square, SquareSlash } from "lucide-react";
import { type KeyboardEvent, useId, useRef, useState } from "react";
import { AttachFileButton, AttachmentChips, withReport } from "../attachments";
import { useChatThread, useDraft, useThreadState } from "../chat-thread";
import { type ChatMode, ChatModeToggle, ModelPicker } from "../models";
import { ViewContextChip } from "../view-context";
import { insertMention, matchAgents, openMention } from "./agent-mentions";
import { ComposerMenu, type ComposerMenuRow, composerOptionId } from "./composer-menu";
import { composerDisclaimer, composerPlaceholder } from "./composer-texts";
import { ImeGuardedComposerInput } from "./ime-guarded-composer-input";
import { SLASH_COMMANDS } from "./slash-commands";
import { type ComposerModes, useComposerCommands } from "./use-composer-commands";
import { useNote } from "./use-note";
import "./agent-chat-composer.css";

export interface AgentChatComposerProps extends ComposerModes {
  currentAgent: AgentConfig;
  allAgents: readonly AgentConfig[];
  selectedModel: string;
  onModelChange: (model: string) => void;
  agenticMode: ChatMode;
  onModeChange?: (mode: ChatMode) => void;
  /** Ossen's own view says more of what it can do. */
  isOssen?: boolean;
}

/**
 * The menu that is open, if there is one. The index points into the rows as drawn, so it starts at
 * 0 again whenever the filter changes.
 */
interface OpenMenu {
  kind: "mention" | "command";
  filter: string;
  index: number;
  /** The user has chosen with the arrows, so that Enter picks instead of sending. */
  moved: boolean;
}

/** The message box of an agent's chat, with what steers the conversation. */
export function AgentChatComposer(props: AgentChatComposerProps) {
  const { currentAgent, allAgents, selectedModel, onModelChange, agenticMode, onModeChange, isOssen = false } = props;
  const thread = useChatThread();
  // While this holds, the send button gives way to Stop, and Escape in the box cancels.
  const running = useThreadState((state) => state.running || state.awaited);
  const { text: draft, files } = useDraft();
  const [note, showNote] = useNote();
  const commands = useComposerCommands(currentAgent.slug, props, showNote);
  const [menu, setMenu] = useState<OpenMenu | null>(null);
  const input = useRef<HTMLTextAreaElement>(null);
  const menuId = useId();

  // An agent is not offered a mention of itself. When nobody else is left, the mention button and
  // its menu do not appear.
  const others = allAgents.filter(({ slug }) => slug !== currentAgent.slug);
  // Empty unless the mention menu is open, which pick relies on to tell an agent from a command.
  const agents = menu?.kind === "mention" ? matchAgents(others, menu.filter) : [];
  const rows: ComposerMenuRow[] =
    menu?.kind === "command"
      ? SLASH_COMMANDS.map(({ command, ...words }) => ({
          key: command,
          lead: <span className="composer-menu-name mono">{command}</span>,
          ...words,
        }))
      : agents.map(({ id, slug, name, description }) => ({
          key: slug,
          lead: <AgentRing id={id} name={name} size="sm" />,
          label: name,
          description,
          hint: `@${slug}`,
        }));

  const change = (text: string, caret: number) => {
    thread.setDraft(text);
    const filter = others.length ? openMention(text, caret) : null;
    setMenu(filter === null ? null : { kind: "mention", filter, index: 0, moved: false });
  };

  // Sends the draft with the files that have finished uploading. The button comes here directly,
  // Enter only when the draft was not run as a command.
  const send = () => {
    // A file has no id until its upload has ended.
    const ready = files.filter(({ id }) => id);
    // The content stays behind, as the id already refers to the upload.
    const sent = ready.map(({ id, name, mimeType, sizeBytes }) => ({ id, name, mimeType, sizeBytes }));
    // When the thread does not take the message, draft, menu and files stay as they are.
    if (!thread.send(draft, sent)) return;
    thread.setDraft("");
    setMenu(null);
    // Where the pressed button was, the next key would stop the agent.
    input.current?.focus();
    // A file that is still on its way goes with the next message.
    thread.changeFiles((list) => list.filter((file) => !ready.includes(file)));
  };

  // Carries out the row at this index, for a click as well as for a key. At most one of command
  // and agent is set.
  const pick = (index: number) => {
    const command = menu?.kind === "command" ? SLASH_COMMANDS[index] : undefined;
    const agent = agents[index];
    setMenu(null);
    input.current?.focus();
    if (command) commands.pick(command);
    if (!agent) return;
    const next = insertMention(draft, input.current?.selectionStart ?? draft.length, agent.slug);
    thread.setDraft(next.text);
    // Once the box shows the new text.
    requestAnimationFrame(() => input.current?.setSelectionRange(next.caret, next.caret));
  };

  const steerMenu = (event: KeyboardEvent) => {
    // A menu without rows takes no keys, so Enter still sends.
    if (!menu || rows.length === 0) return;
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    // Adding the row count keeps the remainder from going negative: up from row 0 of 5 gives 4.
    if (step) setMenu({ ...menu, index: (menu.index + step + rows.length) % rows.length, moved: true });
    else if (event.key === "Escape") setMenu(null);
    else if (event.key === "Tab" || (event.key === "Enter" && menu.moved && !event.shiftKey)) pick(menu.index);
    else return;
    // Reached only for keys the menu has used. Without it, an arrow would also move the caret and
    // Tab would leave the box.
    event.preventDefault();
  };

  /** Whoever opens one by its button picks from it: Enter must not send what is half written. */
  const openMenu = (kind: OpenMenu["kind"]) => {
    // A second press on the same button closes the menu, while the other button switches its kind.
    // The empty filter matches every agent, up to the limit in matchAgents.
    setMenu(menu?.kind === kind ? null : { kind, filter: "", index: 0, moved: true });
    input.current?.focus();
  };
  const opener = (kind: OpenMenu["kind"]) => ({
    "data-composer-menu": "",
    "aria-haspopup": "listbox" as const,
    "aria-expanded": menu?.kind === kind,
    onClick: () => openMenu(kind),
  });

  return (
    <div className="composer agent-composer">
      <ViewContextChip />
      <AttachmentChips
        files={files}
        onRemove={(index) => thread.changeFiles(() => files.filter((_, at) => at !== index))}
      />
      {menu && (
        <ComposerMenu
          id={menuId}
          label={menu.kind === "mention" ? "Agents" : "Commands"}
          rows={rows}
          selectedIndex={menu.index}
          onSelect={pick}
          onClose={() => setMenu(null)}
        />
      )}
      <ImeGuardedComposerInput
        input={input}
        value={draft}
        onValueChange={change}
        onKeyDown={steerMenu}
        onSend={() => commands.run(draft) || send()}
        onEscape={running ? () => thread.cancel() : undefined}
        placeholder={composerPlaceholder({ ...props, mode: agenticMode, isOssen })}
        aria-label={`Message to ${currentAgent.name}`}
        aria-controls={menu && rows.length ? menuId : undefined}
        aria-activedescendant={menu && rows.length ? composerOptionId(menuId, menu.index) : undefined}
      />
      <div className="composer-bar">
        <AttachFileButton
          box={input}
          onFileAttached={(report) => thread.changeFiles((list) => withReport(list, report))}
        />
        {others.length > 0 && <IconButton icon={AtSign} label="Mention agent (@)" {...opener("mention")} />}
        <IconButton icon={SquareSlash} label="Commands (/)" {...opener("command")} />
        {onModeChange && <ChatModeToggle mode={agenticMode} onModeChange={onModeChange} />}
        <ModelPicker currentModel={selectedModel} onModelChange={onModelChange} />
        {running ? (
          <IconButton icon={Square} className="send" label="Stop" onClick={() => thread.cancel()} />
        ) : (
          <IconButton icon={ArrowUp} className="send" label="Send message" disabled={!draft.trim()} onClick={send} />
        )}
      </div>
      <div className="hint key" role="status">
        {note ?? composerDisclaimer(isOssen)}
      </div>
    </div>
  );
}
