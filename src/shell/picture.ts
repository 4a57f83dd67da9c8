import { writeFile } from "node:fs/promises";
import { setTimeout as delay } from "node:timers/promises";
import type { LivePage } from "./browser/live-page";

const PAUSE_MS = 700;
const MOST_TRIES = 20;

/** Writes what a page looks like once it has come to rest; one that never does is taken as it is. */
export async function takePicture({ session }: LivePage, file: string): Promise<void> {
  let picture = "";
  for (let tries = 0; tries < MOST_TRIES; tries++) {
    const before = picture;
    await delay(PAUSE_MS);
    picture = (await session.send("Page.captureScreenshot", { format: "png" })).data;
    if (picture === before) break;
  }
  await writeFile(file, picture, { encoding: "base64", mode: 0o600 });
}
