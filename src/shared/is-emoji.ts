const sign = "\\p{Extended_Pictographic}\\uFE0F?\\p{Emoji_Modifier}?";
const flag = "\\p{Regional_Indicator}{2}";
const keycap = "[\\d#*]\\uFE0F?\\u20E3";
/** People may be joined from several signs, and flags of regions spell their names in tags. */
const emoji = new RegExp(`^(?:${sign}(?:\\u200D${sign}){0,5}[\\u{E0020}-\\u{E007F}]{0,7}|${flag}|${keycap})$`, "u");

/** Also of those that are newer than this program. */
export const isEmoji = (text: string): boolean => emoji.test(text);
