import type { Api, PersonCall } from "../core/api";
import type { OnceForAll } from "../core/limits/once-for-all";
import { makesOne } from "../core/once";
import { Refusal } from "../core/refusal";
import type { RequestKeys } from "../core/request-keys";

/** One workspace for all who sign in here; the pages refuse an answer that names another one than before. */
const workspaceId = "8f2c41aa-6d3e-4b1f-9a57-20e4d1b7c6b4";

class BoardRefusal extends Refusal {
  override get body(): object {
    return { error: { code: this.fields.code ?? `http_${this.status}`, message: this.message.slice(0, 300) } };
  }
}

/** What an answer says besides its data. */
export class WithMeta {
  constructor(
    readonly data: unknown,
    readonly meta: object,
  ) {}
}

type Method = "GET" | "POST" | "PUT" | "PATCH" | "DELETE";
type BoardRoute = <Path extends string>(
  route: `${Method} ${Path}`,
  answer: (call: PersonCall & PersonCall<Path>) => unknown,
) => void;

/**
 * Registers requests to the task boards: what a handler returns is the answer's `data`, in the form the pages check. With
 * `forAll` it is the same for everybody.
 */
export const boardRoutes =
  (api: Api, keys: RequestKeys, forAll?: OnceForAll): BoardRoute =>
  (route, answer) =>
    api.user(route, async (call) => {
      call.reply.headers({
        "X-Crewline-Workspace-Id": workspaceId,
        "X-Crewline-Principal-Kind": "impersonated_user",
        "X-Crewline-Source": "qor-bff",
        "X-Crewline-Schema-Version": "crewline.v1",
        "X-Crewline-As-Of": new Date().toISOString(),
      });
      const work = async () => {
        const data = await answer(call);
        return data instanceof WithMeta ? { data: data.data, meta: data.meta } : { data: data ?? {} };
      };
      try {
        if (forAll) return await forAll.answer(call.request.url, call.person.id, work);
        return await (route.startsWith("POST") ? makesOne(keys, work)(call) : work());
      } catch (error) {
        if (!(error instanceof Refusal)) throw error;
        throw new BoardRefusal(error.status, error.message, error.fields);
      }
    });
