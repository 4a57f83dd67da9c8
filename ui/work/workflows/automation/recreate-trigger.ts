import { wasAnswered } from "@core";
import {
  createFlowTrigger,
  deleteAutomationTrigger,
  type FlowConsentInfo,
  type FlowTrigger,
  listFlowTriggers,
  setChannelHookEnabled,
} from "./automation-client";
import type { ParsedChannelHook } from "./channel-hook";

const succeeds = (work: Promise<unknown>): Promise<boolean> =>
  work.then(
    () => true,
    () => false,
  );

/** Takes the copy away again and says what is left; it never returns. */
async function takeBack(flowId: string, copyId: string, undone: string, doubled: string): Promise<never> {
  throw new Error((await succeeds(deleteAutomationTrigger(flowId, copyId))) ? undone : doubled);
}

const REPLACE_FAILED = "Could not replace the old trigger, so nothing was changed.";
const BOTH_EXIST =
  "Could not replace the old trigger, and a consented copy now exists too. Delete one of them in the trigger list.";

/** Whether the old trigger is gone. Without an answer, only the list can tell. */
async function removeOld(flowId: string, { id }: FlowTrigger): Promise<boolean> {
  try {
    await deleteAutomationTrigger(flowId, id);
    return true;
  } catch (error) {
    if (wasAnswered(error)) return false;
    const known = await listFlowTriggers(flowId).catch(() => {
      throw new Error(BOTH_EXIST);
    });
    return !known.triggers.some((trigger) => trigger.id === id);
  }
}

/**
 * Consent is kept with the trigger from its beginning, so one without it is replaced by a copy that has it and that is
 * paused when the old one was. Gives the id of the copy.
 */
export async function recreateConsentedTrigger(
  flowId: string,
  trigger: FlowTrigger,
  hook: ParsedChannelHook,
  { specHash, disclosure }: FlowConsentInfo,
): Promise<string> {
  if (hook.unsupported)
    throw new Error(
      "This trigger has filters that cannot be carried over. Delete it and create a new automation instead.",
    );
  const { content_contains: contentContains = "", ...baseConditions } = hook.conditions;
  const copyId = await createFlowTrigger(flowId, {
    ...{ channelId: trigger.channel_id, name: trigger.name, event: trigger.event, objective: hook.message },
    ...{ contentContains, baseConditions, specHash, disclosure },
  });
  const { channel_slug: slug } = trigger;
  if (!hook.enabled && !(slug && (await succeeds(setChannelHookEnabled(slug, copyId, false)))))
    await takeBack(
      flowId,
      copyId,
      "Could not keep the trigger paused, so nothing was changed.",
      "Could not keep the trigger paused, and the new copy could not be removed. Delete the duplicate in the trigger list.",
    );
  if (!(await removeOld(flowId, trigger))) await takeBack(flowId, copyId, REPLACE_FAILED, BOTH_EXIST);
  return copyId;
}
