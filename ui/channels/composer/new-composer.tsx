/*
 * Lays out the composer with its formatting bar, text box, attached images and row of buttons. All
 * state lives in the composer object that is passed down; the parts here only read it and call its
 * functions. Buttons that write text take the current edit from formatting, replace its selection
 * and commit the result, so the text changes along one path. The upload entry only clicks the
 * hidden file input, whose files then reach composer.attach.
 */
import { FileChooser, IconButton, Kbd, Menu, useMenuButton } from "@core";
import { ArrowUp, AtSign, ImageUp, Paperclip, Smile, SquareSlash } from "lucide-react";
import { useId, useRef } from "react";
import { EmojiPopoverLayer } from "../emoji";
import { FormattingToggle, FormattingToolbar, keepFocus, replaceSelection, type TextEdit } from "../formatting";
import { slashInsertText } from "../mentions";
import { AttachedImages } from "./attached-images";
import { ComposerFrame } from "./composer-frame";
import { MessageBox } from "./message-box";
import { SendButton } from "./send-button";
import type { Composer } from "./use-composer";

export function NewComposer({ composer }: { composer: Composer }) {
  const { formatting, connected } = composer;
  // Ties the toggle to the toolbar that it shows and hides.
  const toolbarId = useId();
  return (
    <ComposerFrame composer={composer}>
      {formatting.showBar && (
        <FormattingToolbar
          id={toolbarId}
          pressed={formatting.pressed}
          disabled={!connected}
          onApply={formatting.apply}
          onLink={formatting.openLink}
        />
      )}
      <MessageBox composer={composer} highlightOnHover />
      <AttachedImages composer={composer} />
      <div className="composer-bar">
        <AttachButton composer={composer} />
        <FormattingToggle
          on={formatting.showBar}
          controls={toolbarId}
          onToggle={() => formatting.setShowBar(!formatting.showBar)}
        />
        <EmojiButton composer={composer} />
        <InsertButtons composer={composer} />
        <SendButton composer={composer} icon={ArrowUp} />
      </div>
      <div className="hint key">
        <Kbd>⏎</Kbd> send · <Kbd>⇧⏎</Kbd> new line
      </div>
      <FileChooser chooser={composer.fileInput} accept="image/*" multiple onChoose={composer.attach} />
      {formatting.linkDialog}
    </ComposerFrame>
  );
}

function AttachButton({ composer: { connected, fileInput } }: { composer: Composer }) {
  const { button, menu } = useMenuButton();
  return (
    <>
      <IconButton icon={Paperclip} label="Attach" disabled={!connected} {...button} />
      {menu && (
        <Menu
          label="Attach"
          placement="top-start"
          {...menu}
          items={[
            {
              key: "upload",
              icon: ImageUp,
              label: "Upload from your computer",
              hint: "2 MB max",
              // The ref is read at the click, not while rendering, and a missing input is simply
              // skipped.
              onSelect: () => fileInput.current?.click(),
            },
          ]}
        />
      )}
    </>
  );
}

function EmojiButton({ composer }: { composer: Composer }) {
  const { connected, emojiOpen, setEmojiOpen, isComposing, formatting, box } = composer;
  // The popover needs this element as its anchor. It is set by the time emojiOpen can turn true,
  // since that starts as false.
  const button = useRef<HTMLButtonElement>(null);
  const insert = (emoji: string) => {
    // Read at the moment of the pick, so the emoji goes where the selection is then. Without an
    // edit nothing is written.
    const edit = formatting.current();
    if (edit) formatting.commit(replaceSelection(edit, emoji));
  };
  const toggle = () => {
    // Opening or closing in the middle of a composition would disturb what the input method is
    // writing.
    if (isComposing()) return;
    setEmojiOpen(!emojiOpen);
    // emojiOpen is still the value from before this click: true means that the popover is closing,
    // so the focus goes back to the text box. On opening, the focus is not moved here.
    if (emojiOpen) box.current?.focus();
  };
  return (
    <>
      <IconButton
        ref={button}
        icon={Smile}
        label="Emoji"
        data-cm-emoji=""
        aria-haspopup="dialog"
        aria-expanded={emojiOpen}
        disabled={!connected}
        onMouseDown={keepFocus}
        onClick={toggle}
      />
      {emojiOpen && button.current && (
        <EmojiPopoverLayer
          anchor={button.current}
          returnFocusTo={box.current}
          ignoreSelector="[data-cm-emoji]"
          onPick={insert}
          onClose={() => setEmojiOpen(false)}
        />
      )}
    </>
  );
}

/** Each writes the sign that opens a list. */
function InsertButtons({ composer }: { composer: Composer }) {
  const { connected, formatting, isComposing, enterList } = composer;
  // The sign is a function of the edit because the one for commands depends on the text around the
  // caret, while "@" does not.
  const insert = (sign: (edit: TextEdit) => string) => {
    const edit = formatting.current();
    if (!edit) return;
    formatting.commit(replaceSelection(edit, sign(edit)));
    // Has to follow the commit: it only marks a request that exists, and the one for the new sign
    // comes with the changed text.
    enterList();
  };
  return (
    <>
      <IconButton
        icon={AtSign}
        label="Mention someone"
        disabled={!connected}
        onMouseDown={keepFocus}
        onClick={() => insert(() => "@")}
      />
      <IconButton
        icon={SquareSlash}
        label="Commands"
        disabled={!connected}
        onMouseDown={keepFocus}
        onClick={() => !isComposing() && insert(slashInsertText)}
      />
    </>
  );
}
