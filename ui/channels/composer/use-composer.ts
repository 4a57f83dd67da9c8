/*
 * Brings the draft, focus, input method, formatting and lists together in one object for the
 * components to draw. Typed text goes through changeText, which stores it in the draft and asks
 * for a list; the visible list is then derived from that request and the current members and
 * channels. Keys go first to the input method and shortcuts, then to the open list, and only then
 * can Enter send. A picked row either runs a command or replaces the token before the caret.
 */
import { isComposingKeyEvent, useImeComposition } from "@core";
import { type ChangeEvent, type ClipboardEvent, type KeyboardEvent, useMemo, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { replaceRange, type TextEdit, useFormattingCommands } from "../formatting";
import { mentionCandidates, typeaheadTokenAt } from "../mentions";
import type { MessageComposerProps } from "./composer-props";
import { runSlashCommand } from "./run-slash-command";
import { hasContent, sendDraft } from "./send-draft";
import { type ListChoice, type ListRequest, listKeyAction, requestedList, typeaheadList } from "./typeahead-lists";
import { useBoxFocus } from "./use-box-focus";
import { useComposerDraft } from "./use-composer-draft";
import { useTypingSignal } from "./use-typing-signal";

/**
 * One shared array, since a new one as the default in each render would make the list be computed
 * again every time.
 */
const NO_CHANNELS: readonly never[] = [];

/** All that a message is written with; the two looks only draw it. */
export function useComposer(props: MessageComposerProps) {
  const { onSend, onTyping, connected, channels = NO_CHANNELS, draftKey, skin = "classic" } = props;
  const { agentMembers, mentionableMembers, reachableAgents, agentDescriptions } = props;
  const isNew = skin === "new";

  const box = useRef<HTMLTextAreaElement>(null);
  const fileInput = useRef<HTMLInputElement>(null);
  const [emojiOpen, setEmojiOpen] = useState(false);
  // Only the request is state. The rows are derived below, so they cannot lag behind the members
  // and channels.
  const [requested, requestList] = useState<ListRequest | null>(null);
  const closeList = () => requestList(null);

  const { composingRef: composing, handlers: compositionHandlers } = useImeComposition();
  const focusBox = useBoxFocus(box, connected, props.focusOnOpen);
  const { draft, text, images } = useComposerDraft({ draftKey, skin, composing, focusBox });
  const noteTyping = useTypingSignal(onTyping);

  const candidates = useMemo(
    () => mentionCandidates({ agentMembers, mentionableMembers, reachableAgents, agentDescriptions }),
    [agentMembers, mentionableMembers, reachableAgents, agentDescriptions],
  );
  const list = useMemo(
    () => typeaheadList(requested, { skin, connected, candidates, channels }),
    [requested, skin, connected, candidates, channels],
  );

  const changeText = (value: string, caret: number, isComposing = false) => {
    draft.setText(value, skin);
    // Commands are offered only in the new look and not during a composition; mentions and
    // channels are looked for in either case.
    requestList(requestedList(value, caret, { hasChannels: channels.length > 0, hasCommands: isNew && !isComposing }));
    noteTyping();
  };
  const formatting = useFormattingCommands({
    box,
    text,
    // The end of the edit's selection counts as the caret.
    setText: ({ value, end }) => changeText(value, end),
    composing,
    enabled: isNew,
    disabled: !connected,
  });

  /** Unlike a commit, this is neither typing nor something to undo. */
  const putText = ({ value, start, end }: TextEdit) => {
    // The box must show the new value before the selection is set, or the range would be applied
    // to the old text.
    flushSync(() => draft.setText(value, skin));
    box.current?.setSelectionRange(start, end);
  };

  const choose = (choice: ListChoice) => {
    // The edit is read anew, as the caret may have moved since the list was asked for.
    const edit = formatting.current();
    closeList();
    if (!edit) return;
    if ("command" in choice) {
      runSlashCommand(choice.command.id, edit, {
        commit: formatting.commit,
        openLink: formatting.openLink,
        openEmoji: () => setEmojiOpen(true),
        chooseImages: () => fileInput.current?.click(),
      });
      return;
    }
    const token = typeaheadTokenAt(edit.value, edit.start);
    if (token?.sign === choice.sign) {
      putText(replaceRange(edit, token.start, edit.start, `${choice.sign}${choice.slug} `));
    }
    box.current?.focus();
  };

  const send = () => {
    // Enter comes here without a look at canSend, so the connection is checked again; sendDraft
    // itself turns away an empty draft.
    if (!connected) return;
    closeList();
    const mentionable = candidates.map(({ member }) => member);
    void sendDraft(draft, skin, mentionable, onSend);
    // The button that was pressed is disabled from now on.
    box.current?.focus();
  };

  const onKeyDown = (event: KeyboardEvent) => {
    // During a composition Enter belongs to the input method, and a shortcut that has been handled
    // must neither move in the list nor send.
    if (isComposingKeyEvent(event.nativeEvent, composing) || formatting.onShortcut(event)) return;
    const action = list && listKeyAction(list, event.key, event.shiftKey);
    const sends = event.key === "Enter" && !event.shiftKey;
    // Keys that nobody here wants keep their default, such as the arrows moving the caret or
    // Shift+Enter breaking the line.
    if (!action && !sends) return;
    event.preventDefault();
    // Also reached with a list open, when its Enter gives no action.
    if (!action) send();
    else if (action.type === "pick") choose(action.choice);
    else if (action.type === "close") closeList();
    else requestList(requested && { ...requested, highlight: action.highlight, movedByKeyboard: true });
  };

  const attach = (files: File[]) => {
    draft.attach(files);
    // Whoever has chosen a picture goes on with its words.
    box.current?.focus();
  };

  const onPaste = (event: ClipboardEvent) => {
    // An item may give no file; the empty array then drops it.
    const pasted = [...event.clipboardData.items]
      .filter(({ kind, type }) => kind === "file" && type.startsWith("image/"))
      .flatMap((item) => item.getAsFile() ?? []);
    // Without images the browser pastes as usual. With images its own paste is stopped, so text
    // that came along is not inserted.
    if (pasted.length === 0) return;
    event.preventDefault();
    attach(pasted);
  };

  const onChange = ({ target, nativeEvent }: ChangeEvent<HTMLTextAreaElement>) => {
    // Either sign is enough: the flag kept by the handlers or the one on the native event.
    const isComposing = composing.current || (nativeEvent instanceof InputEvent && nativeEvent.isComposing);
    changeText(target.value, target.selectionStart, isComposing);
  };

  const onBlur = () => {
    // Another window in front leaves the focus within this one where it is.
    if (document.activeElement !== box.current) closeList();
  };

  return {
    connected,
    box,
    boxHandlers: { ...compositionHandlers, onChange, onKeyDown, onPaste, onBlur },
    fileInput,
    draft,
    text,
    images,
    attach,
    formatting,
    emojiOpen,
    setEmojiOpen,
    // With no event at hand, the answer rests on the ref alone.
    isComposing: () => isComposingKeyEvent({}, composing),
    canSend: connected && hasContent(text, images),
    send,
    list,
    chooseRow: (index: number) => {
      // An index without a choice, or a list that has closed, does nothing.
      const choice = list?.choices[index];
      if (choice) choose(choice);
    },
    /** Whoever has opened the list by its button picks from it: Enter must not send what is half written. */
    enterList: () => requestList((now) => now && { ...now, movedByKeyboard: true }),
    // Leaves movedByKeyboard as it was, so pointing at a command does not count as choosing it for
    // Enter.
    highlightRow: (highlight: number) => requestList(requested && { ...requested, highlight }),
  };
}

export type Composer = ReturnType<typeof useComposer>;
