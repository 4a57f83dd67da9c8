/*
 * Lets admins read and replace the workspace's rules for what agents may do with tools. A change
 * passes two gates, the shape of the setting and then its revision, before actionControl stores
 * it, and the answer is the same view that reading gives.
 */
import { z } from "zod";
import type { Api } from "../core/api";
import { Refusal } from "../core/refusal";
import type { Engine } from "../engine";

const tier = z.enum(["auto", "approve", "deny"]);
/**
 * Leaves out "auto", so destructive and new actions cannot be set to run without asking.
 */
const strictTier = z.enum(["approve", "deny"]);

const settings = z.object({
  mode: z.enum(["read_only", "all", "custom"]),
  tiers: z.object({ read: tier, write: tier, destructive: strictTier }),
  new_actions: strictTier,
});

export function registerActionControl(api: Api, { actionControl }: Engine): void {
  const shown = () => {
    const { saved, current } = actionControl;
    return {
      flag: "enforce",
      configured: saved !== undefined,
      config: {
        ...current,
        revision: saved?.revision ?? 0,
        new_actions_since: saved?.updated_at,
        updated_at: saved?.updated_at,
      },
      floor: { unverified_servers: [], unverified_truncated: false, write_auto_allowed: true },
    };
  };

  api.admin("GET /api/admin/workspace/action-control", shown);
  api.admin("PUT /api/admin/workspace/action-control", ({ body, request }) => {
    const { revision } = body({ revision: z.int() });
    // z.object drops keys it does not know, so the revision in the same body does not reach
    // wanted.data.
    const wanted = settings.safeParse(request.body);
    if (!wanted.success) {
      const errors = wanted.error.issues.map(({ path, code, message }) => ({
        field: path.join("."),
        rule: code,
        message,
      }));
      throw new Refusal(422, "This setting is not valid.", { errors });
    }
    // Nothing saved counts as revision 0. If two admins both loaded revision 3, the first save
    // makes it 4 and the second gets the 409.
    if (revision !== (actionControl.saved?.revision ?? 0))
      throw new Refusal(409, "conflict", { message: "Somebody else has changed this setting. Reload to see it." });
    actionControl.save(wanted.data);
    return shown();
  });
}
