/**
 * Reports a click or a submit to whoever shows the message. False, at once or as a promise, says that nothing was sent;
 * any other answer counts as sent.
 */
export type BlockAction = (actionId: string, params: Record<string, unknown>) => unknown;

export async function wasSent(answer: unknown): Promise<boolean> {
  try {
    return (await answer) !== false;
  } catch {
    return false;
  }
}
