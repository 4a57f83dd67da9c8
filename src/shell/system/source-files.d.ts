/** A source file of another language, as text. */
declare module "*?raw" {
  const text: string;
  export default text;
}
