/*
 * Runs both address checks over one table; each row holds an address and whether it passes as a
 * link and as a picture.
 */
import { expect, it } from "vitest";
import { safeImageUrl, safeLinkUrl } from "./safe-url";

it.each([
  ["https://tamberlyn.example/a", true, true],
  [" /files/night.png ", true, true],
  ["#/chat", true, true],
  ["mailto:ines@tamberlyn.example", true, false],
  ["data:image/png;base64,AA==", false, true],
  ["data:image/svg+xml;base64,AA==", false, false],
  ["data:text/html,hello", false, false],
  ["//host/x.png", false, false],
  ["/\\host/x.png", false, false],
  ["/\t/host/x.png", false, false],
  ["java\nscript:alert(1)", false, false],
  ["file:///etc/passwd", false, false],
  ["example.com/x", false, false],
  ["", false, false],
  [null, false, false],
])("%j as a link: %s, as a picture: %s", (address, link, image) => {
  // Only null or not null is compared, not the cleaned text. "/\t/host/x.png" fails because
  // removing the tab leaves "//host/x.png".
  expect([safeLinkUrl(address) !== null, safeImageUrl(address) !== null]).toEqual([link, image]);
});
