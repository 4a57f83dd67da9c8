/** On one line, without anything that only the parser could judge. */
const DEFINITION =
  /^\[([^\\[\]^][^\\[\]]{0,199})\]:[ \t]+(?:<[^<>\\]{1,500}>|[^\s<>()\\]{1,500})(?:[ \t]+"[^"\\]{0,200}")?[ \t]*$/;
const MORE_OF_TITLE = /^[ \t]*["'(]/;
const FENCE = /^[ \t>*+\-\d.)]*(`{3,}|~{3,})/;
const LABELS = /\[([^\\[\]]{1,200})\]/g;

/** As the parser compares them. */
const sameLabel = (label: string): string => label.trim().replace(/\s+/g, " ").toLowerCase().toUpperCase();

/** What `[the table][t]` leads to, wherever in the text that stands: lines such as `[t]: https://weather.example`. */
export class LinkDefinitions {
  private readonly lines = new Map<string, string>();
  /** The text without them. */
  readonly rest: string;

  constructor(text: string) {
    const lines = text.split("\n");
    let mayDefine = true;
    let fence: string | null = null;
    this.rest = lines
      .filter((line, at) => {
        const marks = FENCE.exec(line)?.[1];
        if (marks) fence = !fence ? marks : marks.startsWith(fence) ? null : fence;
        const label = mayDefine && !fence && !MORE_OF_TITLE.test(lines[at + 1] ?? "") && DEFINITION.exec(line)?.[1];
        mayDefine = Boolean(label) || line.trim() === "";
        if (!label) return true;
        // The first one holds.
        if (!this.lines.has(sameLabel(label))) this.lines.set(sameLabel(label), line);
        return false;
      })
      .join("\n");
  }

  /** Those that a piece of the text needs to read the same alone. */
  neededBy(piece: string): string {
    if (this.lines.size === 0) return "";
    const labels = new Set(Array.from(piece.matchAll(LABELS), ([, label = ""]) => sameLabel(label)));
    const needed = [...labels].flatMap((label) => this.lines.get(label) ?? []);
    return needed.length > 0 ? `${needed.join("\n")}\n\n` : "";
  }
}
