/** How many values a body or frame may hold: to read each takes far longer than its few letters tell, and comes before any check. */
export const mostValues = { ofStranger: 100, ofVisitor: 2_000, ofProgram: 20_000, ofMember: 100_000 };
/** The store reads no values inside more than a thousand others, and fails at a whole list for one of them. */
const deepest = 500;
const [quote, comma, bracket, brace, endOfBracket, endOfBrace] = [...'",[{]}'].map((mark) => mark.charCodeAt(0));

/** Where a text in quotation marks ends that begins here. */
function endOfText(json: string, start: number): number {
  for (let end = json.indexOf('"', start + 1); end !== -1; end = json.indexOf('"', end + 1)) {
    let before = end - 1;
    while (json[before] === "\\") before--;
    if ((end - before) % 2 === 1) return end;
  }
  return json.length;
}

/** How many values a text holds; more than all of them when these are nested too deep. */
function valuesIn(json: string, most = Number.POSITIVE_INFINITY): number {
  let values = 0;
  let depth = 0;
  for (let at = 0; at < json.length; at++) {
    const mark = json.charCodeAt(at);
    if (mark === quote) at = endOfText(json, at);
    else if (mark === comma) values++;
    else if (mark === bracket || mark === brace) {
      values++;
      depth++;
    } else if (mark === endOfBracket || mark === endOfBrace) depth--;
    if (depth > deepest) return Number.POSITIVE_INFINITY;
    if (values > most) return values;
  }
  return values;
}

export const holdsTooMany = (json: string, mostValues: number): boolean =>
  json.length > Math.min(mostValues, deepest) && valuesIn(json, mostValues) > mostValues;

const roomOfValue = 64;

/** The room in memory of what was read from a text: an empty record takes far more than its two letters. */
export const roomOf = (json: string): number => json.length + valuesIn(json) * roomOfValue;
