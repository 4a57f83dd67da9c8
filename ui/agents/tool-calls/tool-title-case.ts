/** A tool's name as a title: "web_fetch" is "Web Fetch". */
export const toolTitleCase = (name: string): string =>
  name.replaceAll("_", " ").replace(/\w+/g, (word) => word.charAt(0).toUpperCase() + word.slice(1));
