import { expect, it } from "vitest";
import { createBroker } from "./code-session-permissions";
import { hostDesk } from "./code-workspace-desk";

it("does not call a yes taken when the time to answer ended while it was checked", async () => {
  const looks: ((isThere: boolean) => void)[] = [];
  let show = () => {};
  const shown = new Promise<void>((resolve) => {
    show = resolve;
  });
  const broker = createBroker({
    rootReal: "/proj",
    files: hostDesk.files,
    rules: hostDesk.rules,
    hasEnded: () => false,
    hasFolder: () => new Promise((resolve) => looks.push(resolve)),
    tell({ type }) {
      if (type === "permission-request") show();
      return true;
    },
    randomId: () => "r1",
    timeoutMs: 50,
  });
  const permission = broker.canUseTool("Bash", { command: "ls" });
  looks[0]?.(true);
  await shown;
  const answer = broker.answer("r1", "allow");
  expect(looks).toHaveLength(2);
  expect(await permission).toMatchObject({ behavior: "deny" });
  looks[1]?.(true);
  expect(await answer).toEqual({ ok: false, code: "unknown-request" });
});
