/*
 * Draws the value of one list cell in a way that depends on the type of its column. ListCellView
 * settles AI columns and empty values first, then looks the type up in the table SHOWN, and a type
 * without an entry is drawn as plain text. The drawing functions share one signature, so each
 * takes from value, column and members only what it needs. Text goes through lineOf or inALine
 * because a cell has a single line. ByAgent stands apart from the cells: it is the mark that other
 * list views put beside an item's title.
 */
import { AgentRing, Avatar, dateFormat, Icon, plainText, safeLinkUrl } from "@core";
import { Square, SquareCheck } from "lucide-react";
import type { ReactNode } from "react";
import { ActorBadge } from "../../../../agents";
import type { ChannelMember } from "../../../record";
import {
  inALine,
  isEmptyCellValue,
  type ListColumn,
  linkLabel,
  linkValueUrl,
  memberOf,
  optionTone,
  parseLocalDate,
  RATINGS,
  ratingOf,
  ratingSymbol,
} from "../record";
import { type AiCellRun, AiCellView } from "./ai-cell-view";
import "./cells.css";

export interface ListCellViewProps {
  column: ListColumn;
  value: unknown;
  members: readonly ChannelMember[];
  /** For the cells that agents fill, where they can be run. */
  run?: AiCellRun;
}

/** The value of a cell. */
export function ListCellView({ column, value, members, run }: ListCellViewProps) {
  // This must come before the check for emptiness, since an AI cell without a value still needs
  // its own view and the means to run it.
  if (column.type === "ai") return <AiCellView value={value} run={run} />;
  if (value === undefined || value === null || value === "") return <span className="faint">—</span>;
  return (SHOWN[column.type] ?? shownAsText)(value, column, members);
}

/** Of choices in a cell, which has one line. */
const MOST_CHOSEN = 50;

const lineOf = (value: unknown): string => inALine(plainText(value));

type Shown = (value: unknown, column: ListColumn, members: readonly ChannelMember[]) => ReactNode;

const shownAsText: Shown = (value) => {
  const text = lineOf(value);
  return (
    <span className="cut" title={text}>
      {text}
    </span>
  );
};

/**
 * ListCellView has already turned away undefined, null and the empty string, so these functions
 * need not expect them. Values of the wrong shape can still arrive.
 */
const SHOWN: Readonly<Record<string, Shown>> = {
  number: (value) => <span className="mono">{lineOf(value)}</span>,
  date: (value) => <span className="cut">{dateText(value)}</span>,
  select: (value, column) => <ListOption column={column} value={plainText(value)} />,
  // Anything but an array gets the same dash as an empty choice. Of 60 chosen options the first 50
  // are drawn and the rest left out without a sign.
  multi_select: (value, column) =>
    Array.isArray(value) && !isEmptyCellValue(value) ? (
      <span className="list-options">
        {value.slice(0, MOST_CHOSEN).map((chosen: unknown) => (
          <ListOption key={plainText(chosen)} column={column} value={plainText(chosen)} />
        ))}
      </span>
    ) : (
      <span className="faint">—</span>
    ),
  user: (value, _, members) => <Member member={memberOf(members, value)} id={lineOf(value)} />,
  // Only the boolean true counts as checked; the text "true" or the number 1 shows an empty box.
  checkbox: (value) =>
    value === true ? <Icon icon={SquareCheck} label="Checked" /> : <Icon icon={Square} label="Unchecked" />,
  link: (value) => {
    // Where no address comes back, the label is still shown, but as text that cannot be clicked.
    const address = safeLinkUrl(linkValueUrl(value));
    const label = inALine(linkLabel(value));
    return address ? (
      <a className="cut" href={address} title={address} target="_blank" rel="noopener noreferrer">
        {label}
      </a>
    ) : (
      <span className="cut">{label}</span>
    );
  },
  rating: (value, { options }) => {
    // Places above the rating get the class "none": with a rating of 3, place 3 stays plain and
    // place 4 is marked. The label on the whole row tells the rating to screen readers.
    const stars = ratingOf(value);
    return (
      <span className="list-stars" role="img" aria-label={`${stars} of 5`}>
        {RATINGS.map((place) => (
          <span key={place} className={place > stars ? "none" : undefined}>
            {ratingSymbol(options)}
          </span>
        ))}
      </span>
    );
  },
};

const shortDate = dateFormat(undefined, { day: "2-digit", month: "2-digit", year: "numeric" });

/** A day is the same one in every time zone; a moment is shown as the local day. */
function dateText(value: unknown): string {
  const text = lineOf(value);
  // JavaScript reads a bare date such as 2024-03-05 as midnight UTC, which would show as the 4th
  // anywhere west of Greenwich. Such text therefore goes to parseLocalDate, and only text with
  // more in it goes to Date.
  const day = /^\d{4}-\d{2}-\d{2}$/.test(text);
  const date = day ? parseLocalDate(text) : new Date(text);
  // Text that gives no valid date is shown as it was written, so that the user can see and correct
  // it.
  return date && !Number.isNaN(date.getTime()) ? shortDate.format(date) : text;
}

const ListOption = ({ column, value }: { column: ListColumn; value: string }) => (
  <span className="list-option list-tone cut" data-tone={optionTone(column, value)} title={inALine(value)}>
    {inALine(value)}
  </span>
);

function Member({ member, id }: { member: ChannelMember | undefined; id: string }) {
  // An id that matches no member gets the ordinary avatar, and the id itself serves as the name.
  const Face = member?.member_type === "agent" ? AgentRing : Avatar;
  const name = member?.name ?? id;
  return (
    <span className="list-member" title={name}>
      <Face id={id} name={name} size="sm" />
      <span className="cut">{name}</span>
    </span>
  );
}

/** Says of an item that an agent has made it. */
export const ByAgent = () => (
  <span className="list-by-agent">
    <ActorBadge kind="agent" label="AI" />
  </span>
);
