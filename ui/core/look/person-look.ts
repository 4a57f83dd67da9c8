const AVATAR_TONES = 6;

/** The colour of a person or an agent: one of six, always the same for the same id. */
export function avatarGradient(id: string): string {
  // 37 spreads ids better over six colours than the usual 31.
  let hash = 0;
  for (let at = 0; at < id.length; at++) hash = (hash * 37 + id.charCodeAt(at)) >>> 0;
  return `var(--avatar-${(hash % AVATAR_TONES) + 1})`;
}

/** Two letters for a name, by code points so that no character is cut in half. */
export function nameInitials(name: string): string {
  const words = name.trim().split(/\s+/).filter(Boolean);
  const first = words[0];
  const last = words.at(-1);
  if (first === undefined || last === undefined) return "?";
  const letters = words.length === 1 ? [...first].slice(0, 2) : [[...first][0], [...last][0]];
  return letters.join("").toUpperCase();
}

export { avatarGradient as avatarTone, nameInitials as initialsOf };
