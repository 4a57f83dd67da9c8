/*
 * Draws the name, subtitle and presence for the hover card and the profile panel, and gives the
 * message card its presence wording.
 */
import { mergeClassNames } from "@core";
import type { MemberEntryView } from "./member-entry";

export const presenceText = (online: boolean): string => (online ? "Active now" : "Offline");

/** A name, and below it who that is and whether they are there. */
export function MemberNameLines({ view }: { view: MemberEntryView }) {
  // Agents have no presence line. Neither does a limited person, whose subtitle is empty as well,
  // so only the name is left.
  return (
    <div className="member-names">
      <div className={mergeClassNames("member-name", view.kind === "agent" && "bot")}>{view.name}</div>
      {view.subtitle && <div className="meta">{view.subtitle}</div>}
      {view.kind === "human" && !view.limited && (
        <div className="state">
          <span className={mergeClassNames("dot", view.online ? "tone-ok" : "faint")} />
          {presenceText(view.online)}
        </div>
      )}
    </div>
  );
}
