/**
 * For an effect whose answer may come late: `useEffect(() => takeAnswer(askFor(id), setFound), [id])`. What comes after
 * the component has left, or asked for something else, is dropped. Without an answer, all stays as it is.
 */
export function takeAnswer<T>(answer: Promise<T> | undefined, take: (value: T) => void): () => void {
  let isWanted = true;
  answer?.then(
    (value) => {
      if (isWanted) take(value);
    },
    () => undefined,
  );
  return () => {
    isWanted = false;
  };
}
