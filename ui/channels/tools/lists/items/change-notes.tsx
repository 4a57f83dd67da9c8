import { Banner, Button } from "@core";
import { useStore } from "zustand";
import type { ListPlace } from "../record";
import { changesOf, forgetOvertaken, giveUp, listChanges, tryAgain } from "./item-changes";
import "./change-notes.css";

/** What became of changes in a list that did not end as their writer thinks. No text goes unseen. */
export function ChangeNotes(place: ListPlace) {
  const { refused, overtaken } = useStore(listChanges, (all) => changesOf(all, place));
  const unsaved = [...refused.values()];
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
            {`${last.reason.replace(/\.?$/, ".")} Not saved: ${unsaved.map(({ what }) => what).join(", ")}`}
          </span>
        </Banner>
      )}
      {[...overtaken].map(([key, { text, restore }]) => (
        <Banner
          key={key}
          action={
            <Button small onClick={restore}>
              Use theirs
            </Button>
          }
          onDismiss={() => forgetOvertaken(place, key)}
        >
          <span className="list-unsaved">
            Your text was saved over what somebody else wrote there meanwhile: {text ? `“${text}”` : "nothing"}
          </span>
        </Banner>
      ))}
    </>
  );
}
