import { gunzipSync } from "node:zlib";
import { expect, it } from "vitest";
import { createApp } from "./server";

const rows = Array.from({ length: 2000 }, (_, number) => ({
  id: `user-${number}`,
  name: `Zoë ${number}`,
  role: "guest",
}));

it.each([
  ["a long answer", "/long", "gzip, deflate", true],
  ["a long answer to a caller that takes none", "/long", undefined, false],
  ["a long answer to a caller that refuses it", "/long", "gzip;q=0, identity", false],
  ["a short answer", "/short", "gzip, deflate", false],
])("compresses %s or leaves it as it is", async (_, url, accepted, isCompressed) => {
  const app = createApp();
  app.get("/long", () => rows);
  app.get("/short", () => rows.slice(0, 2));
  const answer = await app.inject({ url, headers: accepted ? { "accept-encoding": accepted } : {} });
  expect(answer.headers["content-encoding"]).toBe(isCompressed ? "gzip" : undefined);
  expect(answer.headers["content-length"]).toBe(String(answer.rawPayload.length));
  const text = isCompressed ? gunzipSync(answer.rawPayload) : answer.rawPayload;
  expect(JSON.parse(text.toString())).toEqual(url === "/long" ? rows : rows.slice(0, 2));
  if (isCompressed) expect(answer.rawPayload.length).toBeLessThan(JSON.stringify(rows).length / 4);
});
