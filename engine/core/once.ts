import type { FastifyInstance } from "fastify";
import { isRecord } from "../../src/shared/is-record";
import type { AdminCall, Call } from "./api";
import { Refusal } from "./refusal";
import { type AppliedRequest, fingerprint, isRequestKey, type RequestKeys } from "./request-keys";
import type { SealedTexts } from "./sealed-texts";

const underWay = new Set<string>();

/** A request that holds its key until it is known whether it was applied. */
export interface ClaimedKey {
  keep(status: number, answer: Record<string, unknown>, made?: string): void;
  /** Lets a repeat be applied anew, unless the answer was kept. */
  release(): void;
}

/**
 * Takes the key that a request brings in `X-Client-Request-Id`; answers what was applied under it before, if anything.
 * `content` is what must be equal in a repeat.
 */
export function claimKey(
  keys: RequestKeys,
  call: Call,
  caller: string,
  content: unknown,
): { applied: AppliedRequest } | { claimed: ClaimedKey } {
  const key = call.request.headers["x-client-request-id"];
  if (key === undefined) return { claimed: { keep() {}, release() {} } };
  if (!isRequestKey(key)) throw new Refusal(400, "invalid_client_request_id");
  const path = call.request.url.split("?")[0] ?? "";
  const mark = fingerprint(content);
  const applied = keys.find(caller, path, key);
  if (applied) {
    if (applied.fingerprint !== mark) throw new Refusal(409, "idempotency_conflict");
    return { applied };
  }
  const running = `${caller} ${path} ${key}`;
  if (underWay.has(running)) throw new Refusal(409, "idempotency_in_progress");
  underWay.add(running);
  return {
    claimed: {
      keep: (status, answer, made) => keys.keep(caller, path, key, { fingerprint: mark, status, answer, made }, 60),
      release: () => underWay.delete(running),
    },
  };
}

/** Applies a request once per key. A repeat gets what the first was answered, marked as a repeat. */
export async function once(
  keys: RequestKeys,
  call: Call,
  caller: string,
  content: unknown,
  apply: () => Promise<Record<string, unknown>>,
  madeBy: (answer: Record<string, unknown>) => string | undefined = () => undefined,
): Promise<Record<string, unknown>> {
  const claim = claimKey(keys, call, caller, content);
  if ("applied" in claim) {
    const { status, answer } = claim.applied;
    call.reply.code(status).header("Idempotent-Replayed", "true");
    return { ...answer, deduplicated: true, originalStatus: status };
  }
  try {
    const answer = await apply();
    claim.claimed.keep(call.reply.statusCode, answer, madeBy(answer));
    return answer;
  } finally {
    claim.claimed.release();
  }
}

type Answer = Record<string, unknown>;

/** An answer names what was made, or holds it as its first record. */
export function madeIn(answer: Answer): string | undefined {
  const name = answer["slug"] ?? answer["id"];
  if (typeof name === "string") return name;
  const inner = Object.values(answer).find(isRecord);
  return inner && madeIn(inner);
}

/** For a request that makes something new: only one of it for each key, as long as that is there. */
export const makesOne =
  <Made extends AdminCall>(keys: RequestKeys, make: (call: Made) => Answer | Promise<Answer>) =>
  (call: Made): Promise<Answer> =>
    once(keys, call, call.person?.id ?? "", call.request.body ?? null, async () => make(call), madeIn);

/** As `makesOne`, for something whose answer holds a secret: for its repeat that is kept sealed. */
export function makesOneSecret<Made extends AdminCall>(
  { keys, sealed }: { keys: RequestKeys; sealed: SealedTexts },
  make: (call: Made) => Answer,
): (call: Made) => Promise<Answer> {
  const makeSealed = makesOne(keys, (call: Made) => {
    const answer = make(call);
    return { id: madeIn(answer), sealed: sealed.seal(JSON.stringify(answer)) };
  });
  return async (call) => JSON.parse(sealed.open(String((await makeSealed(call))["sealed"])) ?? "{}");
}

/** Before a deletion is answered, the key of what has gone no longer stands for it. */
export function forgetWhatGoes(app: FastifyInstance, keys: RequestKeys): void {
  app.addHook("onSend", async (request, reply, payload) => {
    const { method, url = "" } = request.routeOptions;
    const gone = method === "DELETE" && reply.statusCode < 300 && /:(\w+)$/.exec(url)?.[1];
    if (gone && isRecord(request.params)) keys.forgetMade(String(request.params[gone]));
    return payload;
  });
}
