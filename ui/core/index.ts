/** What every group of pages may use. A folder here says what it gives in its own index. */

import "./schema-policy";

export * from "./agent-prompt";
export * from "./charts";
export * from "./data";
export * from "./data-url";
export * from "./gate";
export * from "./late-part";
export * from "./listener-set";
export * from "./look";
export * from "./overlay";
export * from "./panes";
export * from "./places";
export * from "./saved-items";
export * from "./session";
export * from "./stores";
export * from "./tables";
export * from "./text-guards";
export * from "./theme";
export * from "./use-latest";
export * from "./use-window-events";
