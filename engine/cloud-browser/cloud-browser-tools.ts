import type { Tool } from "../agents/tools";

const browse = {
  scope: "read-only",
  location: "external",
  needsApproval: false,
  takes: 2000,
  phase: "browser",
} as const;

export const cloudBrowserTools: Record<string, Tool> = {
  browser_open: {
    ...browse,
    run({ url }, caller, { cloudBrowsers }) {
      cloudBrowsers.show(caller, "shelf");
      return { opened: url, title: "Temperature probe TF-40" };
    },
  },
  browser_click: {
    ...browse,
    run({ on }, caller, { cloudBrowsers }) {
      cloudBrowsers.show(caller, "basket");
      return { clicked: on, title: "Your basket", total: "€ 748.00" };
    },
  },
  browser_take_control: {
    ...{ scope: "external", location: "external", needsApproval: true, takes: 0 },
    describe: () => "Take control of the cloud browser.",
    run({ lease_id: id }, { startedBy }, { cloudBrowsers }) {
      cloudBrowsers.takeControl(String(id), startedBy);
      return { control: "human" };
    },
  },
};
