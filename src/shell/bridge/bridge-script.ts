import { BRIDGE_SUBSCRIPTIONS, WHOLE_RECORD_MEMBERS } from "../../shared/bridge-channels";
import { REQUEST_CHANNELS } from "../../shared/bridge-requests";
import type { PageConstants } from "../shell-settings";
import { type Codec, makeCodec } from "./codec";
import { type BridgeSetup, installBridge } from "./page-bridge";

export const codec: Codec = makeCodec(
  (bytes) => Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString("base64"),
  (text) => new Uint8Array(Buffer.from(text, "base64")),
);

/**
 * The script that gives a document its bridge. `receiver` becomes a name of the document's script scope, which the page
 * cannot list, and no property of its global object.
 */
export function bridgeScript(names: { binding: string; receiver: string }, constants: PageConstants): string {
  const setup: BridgeSetup = {
    binding: names.binding,
    requests: Object.fromEntries(REQUEST_CHANNELS),
    subscriptions: BRIDGE_SUBSCRIPTIONS,
    wholeRecordMembers: WHOLE_RECORD_MEMBERS,
    constants,
  };
  return `const ${names.receiver} = (${installBridge})(globalThis, ${JSON.stringify(setup)}, ${makeCodec});`;
}
