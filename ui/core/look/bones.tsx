/*
 * Draws placeholder lines in place of a list that is still loading. `Bones` picks one of three
 * drawings by `shape` and passes it a count; each drawing is built from `Bone`, a span that hands
 * its width to the stylesheet as `--w`. The widths come from fixed tables or from a formula over
 * row and column, so the same props give the same picture on every render.
 */
import type { ComponentProps } from "react";
import { mergeClassNames } from "./merge-class-names";

export interface BonesProps extends Omit<ComponentProps<"div">, "children"> {
  /** The shape of the list that is loading. */
  shape?: "rows" | "messages" | "table";
  /**
   * Rows, messages or table lines: 6 when left out, 3 for messages, and 0 draws none.
   */
  count?: number;
  /** The heads of a table's columns. */
  columns?: readonly string[];
  label?: string;
}

/** Widths in percent, so that the lines look like words and not like a fence. */
const ROW_WIDTHS = [84, 62, 91, 48, 73, 66];
/**
 * Each inner list is one message. Its widths are also the React keys in `MessageBones`, so none
 * may repeat within a list.
 */
const MESSAGE_WIDTHS = [
  [24, 92, 60],
  [18, 74],
  [30, 96, 88, 34],
];

/**
 * Starts over at the end of the list: index 7 of six widths takes entry 1, which is 62.
 */
const at = <T,>(list: readonly T[], index: number) => list[index % list.length];

/** The shape of a list while it loads. It keeps the room from the start and shows after 200 ms. */
export function Bones({ shape = "rows", count, columns, label = "Loading...", className, ...rest }: BonesProps) {
  return (
    <div className={mergeClassNames("bones", className)} role="status" aria-label={label} {...rest}>
      {shape === "rows" && <RowBones count={count ?? 6} />}
      {shape === "messages" && <MessageBones count={count ?? 3} />}
      {shape === "table" && <TableBones count={count ?? 6} columns={columns ?? ["", "", ""]} />}
    </div>
  );
}

const Bone = ({ width, ui }: { width: number | undefined; ui?: boolean }) => (
  <span className={ui ? "bone ui" : "bone"} style={{ "--w": `${width}%` }} />
);

function RowBones({ count }: { count: number }) {
  return Array.from({ length: count }, (_, row) => (
    <div className="row" key={row}>
      <span className="avatar sm" />
      <span className="grow">
        <Bone ui width={at(ROW_WIDTHS, row)} />
      </span>
    </div>
  ));
}

function MessageBones({ count }: { count: number }) {
  return Array.from({ length: count }, (_, message) => (
    <div className="msg" key={message}>
      <span className="avatar" />
      <div className="msg-body">
        {at(MESSAGE_WIDTHS, message)?.map((width) => (
          <Bone width={width} key={width} />
        ))}
      </div>
    </div>
  ));
}

/**
 * Columns after the first get 44 to 69 percent: row 2, column 1 gives 44 + (27 % 26) = 45.
 */
function TableBones({ count, columns }: { count: number; columns: readonly string[] }) {
  return (
    <div className="text">
      <table aria-hidden>
        <thead>
          <tr>
            {columns.map((name, column) => (
              <th key={column}>{name}</th>
            ))}
          </tr>
        </thead>
        <tbody>
          {Array.from({ length: count }, (_, row) => (
            <tr key={row}>
              {columns.map((_, column) => (
                <td key={column}>
                  <Bone ui width={column === 0 ? at(ROW_WIDTHS, row) : 44 + ((row * 7 + column * 13) % 26)} />
                </td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  );
}
