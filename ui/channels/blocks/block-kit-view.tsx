/*
 * Turns the checked blocks of a message into elements. The list goes block by block through one
 * switch, and a container sends its own children back through the same list, so nesting follows
 * the data. The task opener is handed down unchanged until it reaches a heading or button with an
 * address. Blocks, fields and elements have no ids, so their positions serve as keys.
 */
import { exactNumber, Icon, mergeClassNames } from "@core";
import { ExternalLink, Link } from "lucide-react";
import { memo } from "react";
import { RichBlockTable, SafeLink } from "../../agents";
import { BlockChart } from "./block-chart";
import { blockIcon } from "./block-icons";
import { CopyButton } from "./copy-button";
import { InlineView } from "./inline-view";
import type {
  BlockButton,
  BlockField,
  ColumnAlign,
  ContextElement,
  MessageBlock,
  TableBlock,
  TableCell,
} from "./message-block";
import { type OpenTask, TaskLink } from "./task-link";
import "./blocks.css";

/**
 * Any status outside this list is drawn as "info", so the attribute holds no value that a message
 * made up.
 */
const STATUSES = ["new", "updated", "test", "deleted"];

/**
 * Gives undefined for a missing or unknown name, and React then draws nothing.
 */
function BlockIcon({ name }: { name: string | undefined }) {
  const icon = blockIcon(name);
  return icon && <Icon icon={icon} size="sm" />;
}

/**
 * The tooltip repeats the value as written, markup signs included, because a title attribute can
 * hold only text. It lets a value that is cut off be read in full.
 */
const Fields = ({ fields }: { fields: BlockField[] }) => (
  <dl className="blocks-fields">
    {fields.map(({ k, v, icon }, index) => (
      <div key={index}>
        <dt className="meta cut">{k}</dt>
        <dd className="cut" title={v}>
          <BlockIcon name={icon} />
          <InlineView text={v} />
        </dd>
      </div>
    ))}
  </dl>
);

/**
 * Each check narrows the union, so the last return deals with a status alone. A new kind of
 * element needs its own branch above it. Only the "text" kind is read for markup; the others show
 * their text as it is.
 */
function ContextPart({ element }: { element: ContextElement }) {
  if (element.type === "sep") return <span className="sep" />;
  if (element.type === "text") {
    return (
      <span>
        <InlineView text={element.text} />
      </span>
    );
  }
  if (element.type === "link") {
    return (
      <SafeLink href={element.url} className="blocks-link">
        <Icon icon={Link} size="sm" />
        {element.text}
        <Icon icon={ExternalLink} size="sm" />
      </SafeLink>
    );
  }
  if (element.type === "icon-text") {
    return (
      <span className={element.tone === "amber" ? "tone-attention" : undefined}>
        <BlockIcon name={element.icon} />
        {element.text}
      </span>
    );
  }
  return (
    <span>
      <span className="dot" data-status={STATUSES.includes(element.status) ? element.status : "info"} />
      {element.text}
    </span>
  );
}

function ActionButton({ button, onTaskOpen }: { button: BlockButton; onTaskOpen?: OpenTask }) {
  // The address is asked about first, so a button with both an address and a value to copy becomes
  // a link.
  if (!button.url) return <CopyButton button={button} />;
  return (
    <TaskLink url={button.url} onTaskOpen={onTaskOpen} variant={button.style}>
      <BlockIcon name={button.icon} />
      {button.text}
    </TaskLink>
  );
}

/**
 * Null becomes a dash, while an empty string stays empty: the two can be told apart in the table.
 */
function cellText(value: TableCell): string {
  if (value === null) return "—";
  if (typeof value === "boolean") return value ? "Yes" : "No";
  return typeof value === "number" ? exactNumber(value) : value;
}

/** Numbers stand on the right, and so does the head of a column that holds nothing else. */
function alignOf({ columns, rows }: TableBlock, index: number): ColumnAlign | undefined {
  // Empty cells do not count against a column: 1, null, 3 is still numeric, but 1, "a", 3 is not.
  const cells = rows.map((row) => row[index]).filter((cell) => cell !== null);
  // The length check matters because `every` is true for an empty list: a column of nulls alone
  // would otherwise move to the right.
  const isNumeric = cells.length > 0 && cells.every((cell) => typeof cell === "number");
  return columns[index]?.align ?? (isNumeric ? "right" : undefined);
}

/**
 * The head takes its side from the whole column, a cell from its own value. In a column of "a" and
 * 5, the 5 stands on the right, while "a" and the head get no alignment. An alignment given by the
 * column goes before both.
 */
const Table = ({ block }: { block: TableBlock }) => (
  <RichBlockTable
    title={block.title}
    region
    columns={block.columns.map((column, index) => ({ ...column, align: alignOf(block, index) }))}
    rows={block.rows.map((row) => ({
      cells: row.map((value, index) => ({
        content: cellText(value),
        align: block.columns[index]?.align ?? (typeof value === "number" ? "right" : undefined),
        empty: value === null,
      })),
    }))}
  />
);

/**
 * There is no default because the cases cover the whole MessageBlock union; a new type of block
 * needs a case here.
 */
function BlockKitBlock({ block, onTaskOpen }: { block: MessageBlock; onTaskOpen?: OpenTask }) {
  switch (block.type) {
    case "header":
      return block.url ? (
        <div>
          <TaskLink url={block.url} onTaskOpen={onTaskOpen} bare className="blocks-head">
            {block.text}
          </TaskLink>
        </div>
      ) : (
        <div className="blocks-head">{block.text}</div>
      );
    case "section":
      // Fields go before text: a section that has both shows its fields alone.
      return block.fields ? (
        <Fields fields={block.fields} />
      ) : (
        <div className="blocks-text">
          <InlineView text={block.text ?? ""} />
        </div>
      );
    case "context":
      return (
        <div className="blocks-context">
          {block.elements.map((element, index) => (
            <ContextPart key={index} element={element} />
          ))}
        </div>
      );
    case "actions":
      return (
        <div className="block-buttons">
          {block.elements.map((button, index) => (
            <ActionButton key={index} button={button} onTaskOpen={onTaskOpen} />
          ))}
        </div>
      );
    case "divider":
      return <hr />;
    case "table":
      return <Table block={block} />;
    case "chart":
      return <BlockChart block={block} />;
    case "container":
      return (
        <section className="blocks-part" aria-label={block.title}>
          <div className="blocks-title">{block.title}</div>
          <Blocks blocks={block.blocks} onTaskOpen={onTaskOpen} />
        </section>
      );
  }
}

/**
 * BlockKitBlock refers to this constant before it is set. That works because it is read at render,
 * when the module has finished loading.
 */
const Blocks = ({ blocks, onTaskOpen }: BlockKitViewProps) =>
  blocks.map((block, index) => <BlockKitBlock key={index} block={block} onTaskOpen={onTaskOpen} />);

export interface BlockKitViewProps {
  /**
   * The view is memoised and compares props by identity, so it is spared a redraw only while the
   * same array and the same opener come in.
   */
  blocks: MessageBlock[];
  /** Opens a task of the task board. Without it such links lead out of the program. */
  onTaskOpen?: OpenTask;
  className?: string;
}

/** Draws the structured content of a message. */
export const BlockKitView = memo(function BlockKitView({ blocks, onTaskOpen, className }: BlockKitViewProps) {
  return (
    <div className={mergeClassNames("text blocks", className)}>
      <Blocks blocks={blocks} onTaskOpen={onTaskOpen} />
    </div>
  );
});
