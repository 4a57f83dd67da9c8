/**
 * Tells whether one version comes after another. The pattern splits a version into three numbers
 * and an optional pre-release, and drops build metadata after "+". The numbers decide first, from
 * major to patch; the pre-releases are compared when all three are equal.
 */
const VERSION = /^v?(\d+)\.(\d+)\.(\d+)(?:-([0-9A-Za-z.-]+))?(?:\+.*)?$/;

/** By the order of semantic versioning. What is no such version is never newer. */
export function isNewerVersion(candidate: string, current: string): boolean {
  const [theirs, ours] = [VERSION.exec(candidate.trim()), VERSION.exec(current.trim())];
  if (!theirs || !ours) return false;
  for (const part of [1, 2, 3]) {
    // As numbers, since by text "10" would come before "9".
    const difference = Number(theirs[part]) - Number(ours[part]);
    if (difference !== 0) return difference > 0;
  }
  return isLaterPrerelease(theirs[4], ours[4]);
}

/** A release comes after all of its pre-releases. */
function isLaterPrerelease(candidate: string | undefined, current: string | undefined): boolean {
  if (!candidate || !current) return !candidate && !!current;
  const [theirs, ours] = [candidate.split("."), current.split(".")];
  for (const [index, mine] of ours.entries()) {
    const their = theirs[index];
    // All parts so far were equal and the candidate ran out first: "alpha" is older than
    // "alpha.1".
    if (their === undefined) return false;
    if (their === mine) continue;
    const numeric = [their, mine].map((text) => /^\d+$/.test(text));
    if (numeric[0] && numeric[1]) return Number(their) > Number(mine);
    // A numeric part ranks below one with letters.
    return numeric[0] === numeric[1] ? their > mine : !numeric[0];
  }
  return theirs.length > ours.length;
}
