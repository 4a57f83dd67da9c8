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

test("a tool stops reading a body that never ends", async () => {
  const wiki = await startWiki(0, "http://127.0.0.1:9", () => null);
  let taken = 0;
  await new Promise<void>((resolve) => {
    const upload = request(wiki.url, { method: "POST" });
    const part = Buffer.alloc(256 * 1024);
    const more = () =>
      upload.write(part, (error) => {
        taken += part.length;
        if (!error && taken < 200 * part.length) more();
      });
    upload.on("error", () => resolve()).on("response", () => resolve());
    more();
  });
  expect(taken).toBeLessThan(100 * 256 * 1024);
  await wiki.close();
});
