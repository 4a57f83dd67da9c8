import { onTestFinished } from "vitest";

/** Keeps requests of one method from leaving until the test lets them go. */
export function holdRequests(method: string): () => void {
  const send = globalThis.fetch;
  let release = () => {};
  const released = new Promise<void>((resolve) => {
    release = resolve;
  });
  globalThis.fetch = async (address, init) => {
    if (init?.method === method) await released;
    return send(address, init);
  };
  onTestFinished(() => {
    globalThis.fetch = send;
  });
  return () => release();
}
