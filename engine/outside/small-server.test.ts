import { request } from "node:http";
import { expect, test } from "vitest";
import { startWiki } from "./tool-pages";

test("what a tool can't read is refused, and the tool goes on", async () => {
  const wiki = await startWiki(0, "http://127.0.0.1:9", () => null);
  const statusOf = (path: string, cookie = "") =>
    new Promise<number | undefined>((resolve, reject) => {
      const visit = request(wiki.url, { path, headers: { cookie } }, (answer) => {
        answer.resume();
        resolve(answer.statusCode);
      });
      visit.setTimeout(2_000, () => visit.destroy(new Error("no answer")));
      visit.on("error", reject).end();
    });
  expect([await statusOf("//"), await statusOf("/", "other=%"), await statusOf("/?status=1000")]).toEqual([
    400, 400, 400,
  ]);
  expect(await statusOf("/?signedOut=1")).toBe(200);
  await wiki.close();
});
