import { recordsOf } from "../core/records";
import type { Store } from "../core/store";
import { type FlowBody, hashOf } from "./flow";
import type { Progress } from "./progress";

/** A workflow under way, in the version with which it began. */
export interface FlowRun {
  /** Also that of its record among all runs. */
  id: string;
  flow_id: string;
  agent_id: string;
  body: FlowBody;
  /** The id under which that is kept, once for all runs that follow it; missing in runs of a time before that. */
  version?: string;
  input: string;
  started_by: string | null;
  /** The message that set it off. */
  source: { channel_id: string; message_id: string } | null;
  /** Goes on after a restart; nobody waits for its result. */
  is_durable: boolean;
  progress: Progress;
  /** What steps have left, by the names under which later ones find it. */
  values: { [name: string]: string };
}

type Kept = Omit<FlowRun, "body">;

const versionOf = ({ flow_id }: Kept, body: FlowBody) => `${flow_id}.${hashOf(body)}`;

/** From this length on a text is written apart. */
const longText = 1000;
const mark = "\u0000text ";

/**
 * Runs under way as they are kept. What changes is written with every step; what each of them follows and the long texts
 * that its steps leave are written once, or a long message would have the engine write for minutes.
 */
export class KeptRuns {
  private readonly runs;
  private readonly bodies;
  /** Thousands may wait for a person. */
  private readonly versions = new Map<string, FlowBody>();
  private readonly texts;
  /** The texts that are kept, with what stands for them, by their runs. */
  private readonly marks = new Map<string, Map<string, string>>();

  constructor(private readonly store: Store) {
    this.runs = recordsOf<Kept>(store, "flow_run");
    this.bodies = recordsOf<{ id: string; body: FlowBody }>(store, "flow_run_body");
    this.texts = recordsOf<{ id: string; text: string }>(store, "flow_run_text");
  }

  add(run: FlowRun): void {
    run.version = versionOf(run, run.body);
    run.body = this.shared(run.version, run.body);
    const { version: id, body } = run;
    this.store.write(() => {
      this.bodies.put(run.flow_id, { id, body });
      this.save(run);
    });
  }

  private shared(version: string, body: FlowBody): FlowBody {
    const known = this.versions.get(version) ?? body;
    this.versions.set(version, known);
    return known;
  }

  save({ body: _, ...run }: FlowRun): void {
    this.store.write(() =>
      this.runs.put(
        run.flow_id,
        mapTexts(run, (text) => this.markOf(run.id, text)),
      ),
    );
  }

  private markOf(runId: string, text: string): string {
    if (text.length < longText && !text.startsWith(mark)) return text;
    const marks = this.marks.get(runId) ?? new Map<string, string>();
    this.marks.set(runId, marks);
    const known = marks.get(text);
    if (known) return known;
    const id = `${runId}.${marks.size}`;
    this.texts.put(runId, { id, text });
    marks.set(text, mark + id);
    return mark + id;
  }

  lasting(): string[] {
    return this.runs.list().flatMap(({ id, is_durable }) => (is_durable ? id : []));
  }

  isLasting(id: string): boolean {
    return this.runs.get(id)?.is_durable === true;
  }

  list(): FlowRun[] {
    return this.runs.list().flatMap((run) => {
      const body = this.versions.get(run.version ?? "") ?? this.bodies.get(run.version ?? run.id)?.body;
      if (!body) return [];
      const texts = new Map(this.texts.list(run.id).map(({ id, text }) => [mark + id, text]));
      this.marks.set(run.id, new Map([...texts].map(([known, text]) => [text, known])));
      return {
        ...mapTexts(run, (text) => texts.get(text) ?? text),
        body: this.shared(run.version ?? versionOf(run, body), body),
      };
    });
  }

  remove(id: string): void {
    const { flow_id = "", version = id } = this.runs.get(id) ?? {};
    this.runs.remove(id);
    const others = "SELECT 1 FROM records WHERE kind = 'flow_run' AND scope = ? AND data ->> 'version' = ? LIMIT 1";
    if (!this.store.get(others, flow_id, version)) {
      this.bodies.remove(version);
      this.versions.delete(version);
    }
    for (const known of this.marks.get(id)?.values() ?? []) this.texts.remove(known.slice(mark.length));
    this.marks.delete(id);
  }
}

/** The same run with each of its texts changed. */
function mapTexts(run: Kept, change: (text: string) => string): Kept {
  const all = (texts: { [name: string]: string }) =>
    Object.fromEntries(Object.entries(texts).map(([name, text]) => [name, change(text)]));
  const { progress } = run;
  const steps = Object.entries(progress.steps).map(([id, { output, ...step }]) => [
    id,
    { ...step, ...(output !== undefined && { output: change(output) }) },
  ]);
  return {
    ...run,
    input: change(run.input),
    values: all(run.values),
    progress: { ...progress, entered: all(progress.entered), steps: Object.fromEntries(steps) },
  };
}
