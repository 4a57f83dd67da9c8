export * from "./canonicalise-mentions";
export * from "./channel-list";
export * from "./mention-list";
export * from "./slash-commands";
export * from "./typeahead-listbox";
export * from "./typeahead-row";
export * from "./typeahead-token";
