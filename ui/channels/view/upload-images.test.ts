/*
 * Sends two images at a time through uploadImages to a fake engine and compares the text and the
 * refused images that come back. The engine's address is set on the global object before the
 * module is imported, which is why that import is dynamic and stands below it.
 */
import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { afterAll, expect, it } from "vitest";
import { startFakeEngine } from "../../core/session/testing/fake-engine";

const engine = await startFakeEngine();
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
const { uploadImages } = await import("./upload-images");
afterAll(engine.stop);

const image = (name: string) => ({
  file: new File(["x"], name, { type: "image/png" }),
  preview: "data:image/png;base64,eA==",
  width: 2,
  height: 1,
});

it.each([
  ["Look", [], "Look\n[attachment:att_1] [attachment:att_2]"],
  ["", [], "[attachment:att_1] [attachment:att_2]"],
  ["Look", ["b.png"], "Look\n[attachment:att_1]"],
  ["", ["a.png", "b.png"], ""],
])("%j with two images, refused: %j", async (text, refused: string[], content) => {
  engine.answer(({ body }) => {
    const isRefused = refused.some((name) => body.includes(name));
    // The id is the number of requests so far, so a.png gets att_1 and b.png att_2 only if they
    // are sent one by one in that order.
    return isRefused ? { status: 413 } : { json: { attachment: { id: `att_${engine.requests.length}` } } };
  });
  const result = await uploadImages("general", text, [image("a.png"), image("b.png")]);
  expect(result.content).toBe(content);
  expect(result.failed.map(({ file }) => file.name)).toEqual(refused);
});
