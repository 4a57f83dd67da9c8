/** As a text box counts them. */
export const countLines = (text: string): number => text.split(/\r\n?|\n/).length;
