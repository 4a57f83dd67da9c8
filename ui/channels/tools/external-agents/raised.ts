/** Turns the text of a failure, as `useExternalAgents` gives it, into one that `useWrites` understands. */
export async function raised(answer: Promise<string | undefined>): Promise<void> {
  const failure = await answer;
  if (failure) throw new Error(failure);
}
