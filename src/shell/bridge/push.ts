import { codec } from "./bridge-script";
import type { ToPage } from "./page-bridge";

/** What one or more pages are told, encoded once, when the first of them takes it. */
export class Push {
  private text = "";

  constructor(
    readonly channel: string,
    readonly args: unknown[],
  ) {}

  encoded(): string {
    const message: ToPage = ["push", this.channel, this.args];
    this.text ||= codec.encode(message);
    return this.text;
  }
}
