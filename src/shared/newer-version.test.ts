/*
 * Checks the order of versions by one ascending list, from the first pre-release to the next major
 * version.
 */
import { expect, it } from "vitest";
import { isNewerVersion } from "./newer-version";

it("orders versions as semantic versioning does", () => {
  const ascending = [
    "1.0.0-alpha",
    "1.0.0-alpha.1",
    "1.0.0-alpha.beta",
    "1.0.0-beta.2",
    "1.0.0-beta.11",
    "1.0.0-rc.1",
    "1.0.0",
    "1.0.9",
    "1.0.10",
    "1.10.0",
    "2.0.0",
  ];
  // Takes each pair in both directions, and each version against itself, which must not be newer.
  // The versions stand in the compared lists so that a failure names its pair.
  for (const [index, older] of ascending.entries())
    for (const [other, newer] of ascending.entries())
      expect([newer, older, isNewerVersion(newer, older)]).toEqual([newer, older, other > index]);
});
