/*
 * Shows banners for the two ways a change can go wrong: the engine refused it, or it replaced what
 * somebody else had written. Both come from the store of changes, and the buttons call back into
 * it through item-changes. Refusals share one banner with a common retry, while overtaken values
 * get one each, because each is restored or dismissed by itself.
 */
import { Banner, Button, TextParts } from "@core";
import { useStore } from "zustand";
import type { ChannelMember } from "../../../record";
import type { ListPlace } from "../record";
import { changesOf, listChanges } from "./change-store";
import { nameOfOvertaken, nameOfRefused } from "./change-words";
import { forgetOvertaken, giveUp, tryAgain } from "./item-changes";
import "./change-notes.css";

/** What became of changes in a list that did not end as their writer thinks. No text goes unseen. */
export function ChangeNotes({ members, ...place }: ListPlace & { members: readonly ChannelMember[] }) {
  // For a list without changes the selector returns one shared constant, so its result stays the
  // same object and the component is not rendered again for changes in other lists.
  const { refused, overtaken } = useStore(listChanges, (all) => changesOf(all, place));
  const unsaved = [...refused.values()];
  // A Map keeps the order in which keys were added, so the reason shown is that of the refusal
  // added last, though the banner names them all.
  const last = unsaved.at(-1);
  return (
    <>
      {last && (
        <Banner
          tone="danger"
          action={
            <Button small onClick={() => tryAgain(place)}>
              Try again
            </Button>
          }
          onDismiss={() => giveUp(place)}
        >
          <span className="list-unsaved">
            <TextParts
              text={`${last.reason.replace(/\.?$/, ".")} Not saved: ${unsaved.map((one) => nameOfRefused(one, members)).join(", ")}`}
            />
          </span>
        </Banner>
      )}
      {[...overtaken].map(([key, theirs]) => (
        <Banner
          key={key}
          action={
            <Button small onClick={theirs.restore}>
              Use theirs
            </Button>
          }
          onDismiss={() => forgetOvertaken(place, key)}
        >
          <span className="list-unsaved">
            <TextParts
              text={`Saved over what somebody else wrote there meanwhile: ${nameOfOvertaken(theirs, members)}`}
            />
          </span>
        </Banner>
      ))}
    </>
  );
}
