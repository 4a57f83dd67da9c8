const EMOJI_SHORTCODES: ReadonlyMap<string, string> = new Map([
  ["👍", "+1"],
  ["👎", "-1"],
  ["❤️", "heart"],
  ["🔥", "fire"],
  ["🎉", "tada"],
  ["✅", "white_check_mark"],
  ["👀", "eyes"],
  ["🙌", "raised_hands"],
  ["😂", "joy"],
  ["🚀", "rocket"],
  ["👏", "clap"],
  ["🙏", "pray"],
  ["💯", "100"],
  ["🤔", "thinking_face"],
  ["😄", "smile"],
  ["😢", "cry"],
  ["❌", "x"],
  ["⚠️", "warning"],
  ["💡", "bulb"],
  ["🎯", "dart"],
  ["✨", "sparkles"],
  ["🤝", "handshake"],
  ["💪", "muscle"],
  ["😍", "heart_eyes"],
]);

/** The name of an emoji between colons, for those who hear it; the emoji itself where it has none here. */
export function emojiShortcode(emoji: string): string {
  const name = EMOJI_SHORTCODES.get(emoji);
  return name ? `:${name}:` : emoji;
}
