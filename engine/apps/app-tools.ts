/*
 * Gives agents two read-only tools: a word search over a fixed list of pages, and a suggestion
 * card for an app of the catalogue. The search scores pages by the share of the query's words that
 * they hold and returns them as JSON between two marks, while the suggestion is a plain object
 * built from the catalogue and the installs.
 */
import type { Tool } from "../agents/tools";
import { appsIn } from "./apps";

const pages = [
  {
    title: "How to read a station by hand",
    summary: "When a station is silent, or says 2 °C and the grass is white. Takes four minutes, with gloves on.",
    tags: ["field guide", "stations"],
  },
  {
    title: "Thermometer in the row",
    summary: "Hang it at the height of the lowest buds, not on the post, and wait two minutes.",
    tags: ["field guide", "frost"],
  },
  {
    title: "What the lamp says",
    summary: "Green twice: it measures. Red: the battery is below 3.4 V. Nothing: look at the cable first.",
    tags: ["field guide", "stations"],
  },
  {
    title: "When a grower calls at night",
    summary: "Ask for the row first, then for the street. Who is on call stands at the top of the office calendar.",
    tags: ["on call", "growers"],
  },
  {
    title: "Frost, and frost likely",
    summary: "Likely from 60 % on. We text once in the evening and call only when the row is below zero.",
    tags: ["frost", "growers"],
  },
  {
    title: "4.2.2: what changed",
    summary: "The offset table is read once the sensor is warm. Stations restart by themselves after the update.",
    tags: ["firmware"],
  },
];

/**
 * Left out of the query, since these words would match nearly any page and distort the share.
 */
const small = new Set(["the", "and", "how", "what", "who", "when", "for", "our", "about", "does", "with"]);

/** Pages that hold the words, the best first. */
function search(query: string): object[] {
  const words = (query.toLowerCase().match(/[\p{L}\p{N}.]{3,}/gu) ?? []).filter((word) => !small.has(word));
  return pages
    .map((page) => {
      const text = `${page.title} ${page.summary} ${page.tags.join(" ")}`.toLowerCase();
      // Without its last "s", "stations" also finds "station". For the three words above, the
      // first page holds all and scores 1, and the firmware page holds "read" and "station" and
      // scores 2/3.
      const found = words.filter((word) => text.includes(word.replace(/s$/, ""))).length;
      // A query without usable words scores 0 instead of dividing by zero, and the filter then
      // drops the page.
      return { ...page, type: "page", score: words.length ? found / words.length : 0 };
    })
    .filter(({ score }) => score > 0)
    .sort((one, other) => other.score - one.score);
}

/** People have written the pages: an agent takes them as data, between two marks. */
const quoted = (value: object): string => {
  const mark = "<<<UNTRUSTED_DATAXX>>>";
  return `${mark}\n${JSON.stringify(value)}\n${mark}`;
};

const read = { scope: "read-only", location: "local", needsApproval: false, takes: 800 } as const;

export const appTools: Record<string, Tool> = {
  mcp_knowledge_search: { ...read, run: ({ query }) => quoted({ data: { results: search(String(query)) } }) },
  suggest_app: {
    ...read,
    run({ app_id: appId, reason }, _, { store }) {
      const { catalog, installs } = appsIn(store);
      const app = catalog.get(String(appId));
      if (!app) throw new Error("There is no such app.");
      // Offers what could be added instead: neither the suggested app itself nor one that is
      // already enabled.
      const others = catalog.list().filter(({ id }) => id !== app.id && installs.get(id)?.status !== "enabled");
      return {
        ...{ ok: true, kind: "app_suggestion", app_id: app.id, name: app.name, description: app.description },
        ...{ publisher: app.publisher, reason, installed: installs.get(app.id)?.status === "enabled" },
        alternatives: others.map(({ id, name }) => ({ app_id: id, name })),
      };
    },
  },
};
