/*
 * Checks the memory bound on frames with two that make blobs at the same pace, one dropping them
 * and one keeping them. Each reports its running total to the page, and a total that stands still
 * shows that its frame has ended.
 */
import { expect, test } from "vitest";
import { eventually, inPage, startTestShell } from "../test-shell";

/**
 * `keep` is put right before the parenthesis, giving `void (new Blob(…))` or `kept.push(new
 * Blob(…))`. Each tick makes 20 blobs of 500,000 bytes, which is the 10 megabytes added to the
 * count.
 */
const blobs = (name: string, keep: string) => `<script>
  const kept = [];
  const half = "a".repeat(500_000);
  let megabytes = 0;
  setInterval(() => {
    for (let count = 0; count < 20; count++) ${keep}(new Blob([half]));
    parent.postMessage(["${name}", (megabytes += 10)], "*");
  }, 40);
</script>`;

test.runIf(process.platform === "linux")(
  "a frame that fills the browser with what it keeps is ended, one that drops it goes on",
  async () => {
    const desk = startTestShell();
    try {
      desk.page("drops.html", blobs("drops", "void "));
      desk.page("keeps.html", blobs("keeps", "kept.push"));
      const window = await desk.open(
        desk.page(
          "page.html",
          `<script>made = { drops: 0, keeps: 0 }; onmessage = ({ data: [name, megabytes] }) => { made[name] = megabytes; }</script>
          <iframe sandbox="allow-scripts" src="drops.html"></iframe>`,
        ),
      );
      const made = () => inPage<{ drops: number; keeps: number }>(window, "made");
      // The dropping frame first runs alone to well past the bound, so that having made much isn't
      // by itself what ends a frame.
      await eventually(async () => expect((await made()).drops).toBeGreaterThan(1500));
      await inPage(
        window,
        `document.body.append(Object.assign(document.createElement("iframe"), { sandbox: "allow-scripts", src: "keeps.html" }))`,
      );
      await eventually(async () => expect((await made()).keeps).toBeGreaterThan(0));
      // Retried until the other frame makes over 100 megabytes more while this count stays the
      // same.
      await eventually(async () => {
        const before = await made();
        await eventually(async () => expect((await made()).drops).toBeGreaterThan(before.drops + 100));
        expect((await made()).keeps).toBe(before.keeps);
      });
    } finally {
      await desk.end();
    }
  },
);
