import { newId } from "../core/ids";

/** Where a reply is written to; a stream of parts, or their words alone. */
export interface ReplySink {
  part(part: object): void;
  end(): void;
}

/** One reply while it streams. It opens and closes its parts, and keeps what is stored of it. */
export class ChatReply {
  readonly id = newId("msg");
  text = "";
  thoughts = "";
  /** Calls with what they answered, for whoever reads the stored message. */
  readonly calls = new Map<string, { tool: string; args: object; result?: unknown }>();
  isOpen = true;
  /** Nobody has worked on it, so the same message may be sent again. */
  neverBegan = false;
  /** Fulfilled when the reply has ended, for whatever reason. */
  readonly ended: Promise<void>;
  private tellEnd = () => {};
  private current: { type: "text" | "reasoning"; id: string } | null = null;

  constructor(private readonly sink: ReplySink) {
    this.ended = new Promise((resolve) => {
      this.tellEnd = resolve;
    });
    sink.part({ type: "start", messageId: this.id });
  }

  private say(type: "text" | "reasoning", delta: string): void {
    if (this.current?.type !== type) {
      this.closePart();
      this.current = { type, id: newId("part") };
      this.sink.part({ type: `${type}-start`, id: this.current.id });
    }
    this.sink.part({ type: `${type}-delta`, id: this.current.id, delta });
  }

  private closePart(): void {
    if (this.current) this.sink.part({ type: `${this.current.type}-end`, id: this.current.id });
    this.current = null;
  }

  write(text: string): void {
    this.text += text;
    if (this.isOpen) this.say("text", text);
  }

  think(text: string): void {
    this.thoughts += text;
    if (this.isOpen) this.say("reasoning", text);
  }

  beginCall(toolCallId: string, toolName: string, input: object): void {
    this.calls.set(toolCallId, { tool: toolName, args: input });
    if (!this.isOpen) return;
    this.closePart();
    this.sink.part({ type: "tool-input-start", toolCallId, toolName });
    this.sink.part({ type: "tool-input-available", toolCallId, toolName, input });
  }

  /** The result of a call; a later one takes the place of an earlier one. */
  endCall(toolCallId: string, output: unknown, isError = false): void {
    const call = this.calls.get(toolCallId);
    if (call) call.result = output;
    if (!this.isOpen) return;
    this.sink.part(
      isError
        ? { type: "tool-output-error", toolCallId, errorText: String(output) }
        : { type: "tool-output-available", toolCallId, output: output ?? {} },
    );
  }

  note(data: object): void {
    if (!this.isOpen) return;
    this.closePart();
    this.sink.part({ type: "data-ossen", data });
  }

  /** News of the machine that works on it; it is no part of what was said. */
  tellOfHost(state: "queued" | "running"): void {
    if (this.isOpen) this.sink.part({ type: "data-dedicated-host", data: { state, elapsedMs: 0 }, transient: true });
  }

  /** Ends the reply; with a text it has failed. */
  end(errorText?: string): void {
    if (!this.isOpen) return;
    this.closePart();
    this.sink.part(errorText === undefined ? { type: "finish" } : { type: "error", errorText });
    this.isOpen = false;
    this.sink.end();
    this.tellEnd();
  }

  /** Nobody reads on. */
  cutOff(): void {
    this.isOpen = false;
    this.tellEnd();
  }
}
