/*
 * Gives agents a sample browser with two pages, and holds the tool that passes control to a
 * person. Opening and clicking go through turnTo, which waits for the agent to be free before it
 * shows the page to whoever watches.
 */
import type { Caller, Tool } from "../agents/tools";
import type { Engine } from "../engine";

const browse = {
  scope: "read-only",
  location: "external",
  needsApproval: false,
  takes: 2000,
  phase: "browser",
} as const;

/** What the agent had begun when a person took over waits for them: two would press the same buttons. */
async function turnTo(page: "shelf" | "basket", caller: Caller, { agentControl, cloudBrowsers, closing }: Engine) {
  await agentControl.free(caller.agent.id, closing);
  cloudBrowsers.show(caller, page);
}

export const cloudBrowserTools: Record<string, Tool> = {
  browser_open: {
    ...browse,
    async run({ url }, caller, engine) {
      await turnTo("shelf", caller, engine);
      // The address is only echoed: whatever the url, the shelf is shown.
      return { opened: url, title: "Temperature probe TF-40" };
    },
  },
  browser_click: {
    ...browse,
    async run({ on }, caller, engine) {
      // In a person's conversation without a running browser this throws, since a browser begins
      // only at the shelf.
      await turnTo("basket", caller, engine);
      return { clicked: on, title: "Your basket", total: "€ 748.00" };
    },
  },
  browser_take_control: {
    ...{ scope: "external", location: "external", needsApproval: true, takes: 0 },
    describe: () => "Take control of the cloud browser.",
    run({ lease_id: id }, { startedBy }, { cloudBrowsers }) {
      // Throws if the browser ended, or belongs to somebody else, by the time the approval is
      // granted.
      cloudBrowsers.takeControl(String(id), startedBy);
      return { control: "human" };
    },
  },
};
