/*
 * Offers the stored draft of a config file for copying or discarding, and draws nothing when there
 * is none or it is empty.
 */
import { Banner, Button, useCopied } from "@core";
import { useState } from "react";
import { configDraft } from "./config-draft";
import type { ConfigPlace } from "./config-files";

const COPIED_MS = 2000;

/** What somebody wrote while they could still save it: to take along. */
export function LeftWriting({ place }: { place: ConfigPlace }) {
  const draft = configDraft(place);
  // Read once, on mounting: another `place` needs a new mount to show its own draft.
  const [text, setText] = useState(() => draft.read()?.text.content);
  const { copied, copy } = useCopied<"text">(COPIED_MS);
  if (!text) return null;
  const discard = () => {
    // Clearing the storage alone would leave the banner standing, as the state is not read again.
    draft.keep(null);
    setText("");
  };
  const acts = (
    <>
      <Button small onClick={() => copy("text", text)}>
        {copied ? "Copied" : "Copy text"}
      </Button>
      <Button small kind="quiet" onClick={discard}>
        Discard
      </Button>
    </>
  );
  return (
    <Banner tone="waits" action={acts}>
      What you wrote was not saved: only channel admins can edit instructions.
    </Banner>
  );
}
