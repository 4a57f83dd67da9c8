/*
 * Draws one frame of work in the manner of its kind: as a browser, an editor, a list of files or a
 * terminal. OssenFrameView makes the choice and shows an empty state when there is no frame; the
 * views below it hold no state and work from the frame alone. Its status matters too: while a
 * frame runs, a browser or terminal without content says that it is waiting, and the editor shows
 * a caret after its last line.
 */
import { countText, mergeClassNames, StateLabel, stripControlChars, TextParts } from "@core";
import { changesIn, type WorkspaceFrame } from "../workspace-frames";
import { type FileKindClass, fileBadge, fileKindClass } from "./file-kind-class";

export const OSSEN_FILE_ROWS_MAX = 60;

/**
 * Stands in for an empty editor line, so that the row has text in it and keeps its height.
 */
const NO_BREAK_SPACE = "\u00a0";

type FrameProps = { frame: WorkspaceFrame };

/** One step of Ossen's work, as its computer shows it. */
export function OssenFrameView({ frame }: { frame: WorkspaceFrame | undefined }) {
  if (!frame) {
    return (
      <div className="blank">
        <div>
          <p>No activity in this session yet.</p>
          <p className="meta">Hand work to Ossen — each execution step will show up here.</p>
        </div>
      </div>
    );
  }
  switch (frame.kind) {
    case "browser":
      return <OssenBrowserFrame frame={frame} />;
    case "editor":
      return <OssenEditorFrame frame={frame} />;
    case "files":
      return <OssenFilesFrame frame={frame} />;
    // The terminal is the fallback, so a kind without a case of its own still shows its tool,
    // arguments and output.
    default:
      return <OssenTerminalFrame frame={frame} />;
  }
}

/**
 * The bar falls back to the tool's name when there is no url. Whether the content is empty is
 * tested after the stripping, so text that strips to nothing also gives "Loading…" while the frame
 * runs and "(no content)" otherwise.
 */
export const OssenBrowserFrame = ({ frame }: FrameProps) => (
  <>
    <div className="shown-bar">
      <span className="cut">{stripControlChars(frame.url || frame.toolName)}</span>
    </div>
    <div className="web scroll">
      <h3>{stripControlChars(frame.label)}</h3>
      {frame.argsPreview && <p className="mono">{stripControlChars(frame.argsPreview)}</p>}
      <p className="meta">Result</p>
      <pre>{stripControlChars(frame.content) || (frame.status === "running" ? "Loading…" : "(no content)")}</pre>
    </div>
  </>
);

/**
 * The bar is a character of text, so it is hidden from screen readers, which could read it out.
 */
const Caret = () => (
  <span className="caret" aria-hidden="true">
    |
  </span>
);

/**
 * Reads as one shell session: command, output, closing line, new prompt. JSX drops the line breaks
 * of the source, so each one that the pre element needs is written out. The closing line depends
 * on the status alone and can follow any output.
 */
export const OssenTerminalFrame = ({ frame }: FrameProps) => (
  <>
    <div className="shown-bar">ossen@tamberlyn: ~</div>
    <pre className="term scroll">
      <b>{stripControlChars(`$ ${frame.toolName}${frame.argsPreview ? ` ${frame.argsPreview}` : ""}`)}</b>
      {"\n"}
      {frame.content ? (
        <TextParts text={`${stripControlChars(frame.content)}\n`} />
      ) : (
        frame.status === "running" && "running…\n"
      )}
      {frame.status === "error" && <span className="tone-danger">✗ tool returned an error{"\n"}</span>}
      {frame.status === "complete" && <span className="tone-ok">✓ done{"\n"}</span>}$ <Caret />
    </pre>
  </>
);

export function OssenEditorFrame({ frame }: FrameProps) {
  // Splitting gives at least one line, so empty content shows one blank row and counts as one
  // line.
  const lines = stripControlChars(frame.content).split("\n");
  const isWriting = frame.status === "running";
  return (
    <>
      <div className="shown-bar">
        <span className="cut grow">{stripControlChars(frame.file || frame.toolName)}</span>
        {isWriting ? (
          <StateLabel tone="working">writing…</StateLabel>
        ) : (
          <span className="meta">{countText(lines.length, "line")}</span>
        )}
      </div>
      <ol className="code scroll">
        {lines.map((line, index) => (
          <li key={index}>{line || NO_BREAK_SPACE}</li>
        ))}
        {isWriting && (
          <li>
            <Caret />
          </li>
        )}
      </ol>
    </>
  );
}

/**
 * The Record type demands an entry for each tint, so a new one can't be forgotten here; dir keeps
 * the plain mark.
 */
const BADGE_TONES: Record<FileKindClass, string | undefined> = {
  md: "tone-working",
  json: "tone-attention",
  img: "tone-review",
  del: "tone-danger",
  dir: undefined,
};

export function OssenFilesFrame({ frame }: FrameProps) {
  const changes = frame.diff ? changesIn(frame.diff) : [];
  // With 61 changes this is 1 and adds the row "+1 more"; with 60 or fewer it is zero or negative
  // and adds none.
  const more = changes.length - OSSEN_FILE_ROWS_MAX;
  return (
    <>
      <div className="shown-bar">workspace</div>
      <ul className="tree scroll">
        {changes.slice(0, OSSEN_FILE_ROWS_MAX).map(({ path, how }, index) => (
          <li key={index} className={mergeClassNames("row", index === 0 && "active")}>
            <span className={mergeClassNames("mark", BADGE_TONES[fileKindClass(path, how === "deleted")])}>
              {fileBadge(path)}
            </span>
            <span className="cut grow">{stripControlChars(path)}</span>
            <span className="meta">{how}</span>
          </li>
        ))}
        {more > 0 && (
          <li className="row">
            <span className="mark">…</span>
            <span className="cut grow">+{more} more</span>
          </li>
        )}
      </ul>
    </>
  );
}
