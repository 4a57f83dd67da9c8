// The parameters that RFC 3492 gives for Punycode.
const BASE = 36;
const T_MIN = 1;
const T_MAX = 26;
const SKEW = 38;
const DAMP = 700;
const INITIAL_BIAS = 72;
const INITIAL_N = 128;
const LAST_CODE_POINT = 0x10ffff;

/**
 * Letters count 0 to 25 and digits 26 to 35. Capitals must be lowered before. The empty string,
 * which `charAt` gives past the end, raises too, so a label that breaks off cannot loop on.
 */
function digitOf(character: string): number {
  if (/^[a-z]$/.test(character)) return character.charCodeAt(0) - 97;
  if (/^[0-9]$/.test(character)) return character.charCodeAt(0) - 48 + 26;
  throw new RangeError("Not a Punycode digit");
}

/**
 * Sets the thresholds for the next number by the size of the last one. The first is damped far
 * more, as it also holds the jump from 128 to the script's code points.
 */
function adaptBias(delta: number, length: number, first: boolean): number {
  let rest = Math.floor(delta / (first ? DAMP : 2));
  rest += Math.floor(rest / length);
  let steps = 0;
  while (rest > ((BASE - T_MIN) * T_MAX) / 2) {
    rest = Math.floor(rest / (BASE - T_MIN));
    steps += BASE;
  }
  return steps + Math.floor(((BASE - T_MIN + 1) * rest) / (rest + SKEW));
}

/**
 * Decodes one label without its "xn--" prefix, for showing; raises when it is malformed. The result is not held against
 * the IDNA rules.
 */
export function punycodeDecode(label: string): string {
  const input = label.toLowerCase();
  const delimiter = Math.max(input.lastIndexOf("-"), 0);
  const output = Array.from(input.slice(0, delimiter), (character) => character.codePointAt(0) ?? 0);
  if (output.some((codePoint) => codePoint >= INITIAL_N)) throw new RangeError("Not a basic code point");

  // For "bcher-kva" the output starts as "bcher" and "kva" remains. Without a hyphen, or with one
  // just in front, the whole input is read as digits.
  const digits = input.slice(delimiter > 0 ? delimiter + 1 : 0);
  let position = 0;
  let codePoint = INITIAL_N;
  let bias = INITIAL_BIAS;
  let index = 0;
  while (position < digits.length) {
    const before = index;
    let weight = 1;
    for (let k = BASE; ; k += BASE) {
      const digit = digitOf(digits.charAt(position++));
      index += digit * weight;
      if (!Number.isSafeInteger(index)) throw new RangeError("Overflow");
      const threshold = Math.min(Math.max(k - bias, T_MIN), T_MAX);
      // A digit below the threshold ends the number. In "kva" the digits 10, 21 and 0 give 10 + 21
      // * 35 = 745.
      if (digit < threshold) break;
      weight *= BASE - threshold;
    }
    const length = output.length + 1;
    bias = adaptBias(index - before, length, before === 0);
    // One number holds both code point and place: 745 over the new length 6 is 124, remainder 1,
    // so 128 + 124 = 252, "ü", goes in at place 1: "bücher".
    codePoint += Math.floor(index / length);
    if (codePoint > LAST_CODE_POINT) throw new RangeError("Beyond Unicode");
    index %= length;
    // The index moves past the inserted character, since the next number counts on from there.
    output.splice(index++, 0, codePoint);
  }
  return String.fromCodePoint(...output);
}
