export const AVATAR_MAX_CHARS = 8192;
export const AVATAR_GLYPH_MAX = 8;

/** What an agent's avatar is: the address of a picture, an emoji or a few letters, or nothing to show. */
export function avatarKind(avatar: unknown): "image" | "glyph" | "none" {
  const text = typeof avatar === "string" ? avatar.trim() : "";
  if (!text || text.length > AVATAR_MAX_CHARS) return "none";
  if (/^(https?:\/\/|data:image\/)/i.test(text)) return "image";
  return [...text].length <= AVATAR_GLYPH_MAX && !/[\s/\\.:]/.test(text) ? "glyph" : "none";
}

/** Why an avatar cannot be stored. */
export const avatarLengthError = (avatar: string): string | null =>
  avatar.length > AVATAR_MAX_CHARS
    ? `Avatar is too long (${avatar.length} of ${AVATAR_MAX_CHARS} characters max) — use a shorter image URL or an emoji.`
    : null;
