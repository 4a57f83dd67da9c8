/*
 * Builds two sample lists: one of stations that read too warm, with its own columns and view, and
 * a small sprint in the firmware channel. The tables at the top hold plain names, and the
 * functions below turn them into what the engine stores. Column names are the link: values and
 * views find a column's id by its name, so the columns need their ids before a view or an item is
 * made. Each list is skipped if its channel is not there, and the station list also needs its
 * agent.
 */
import { newId } from "../core/ids";
import type { Engine } from "../engine";
import type { Column, Item, List } from "../tools/list";
import { dateIn, idOf } from "./moments";

/**
 * Id and primary flag are left out here because fillWarmStations sets both when it makes the list.
 */
type NewColumn = Omit<Column, "id" | "isPrimary">;

const choices = (...values: [string, string][]) => values.map(([value, color]) => ({ value, color }));

/**
 * Order and names both matter. The column at index 0 becomes the primary one, and the names are
 * looked up as text further down: rename one only here and its values drop out of the items
 * without an error.
 */
const columns: NewColumn[] = [
  { name: "Station", type: "text" },
  {
    name: "Status",
    type: "select",
    options: choices(["To visit", "blue"], ["On the way", "purple"], ["Waiting for parts", "gray"], ["Done", "green"]),
  },
  { name: "Off by", type: "number", options: { min: 0 } },
  {
    name: "Needs",
    type: "multi_select",
    options: choices(
      ["Probe", "blue"],
      ["Firmware", "purple"],
      ["Battery", "gray"],
      ["Shield", "gray"],
      ["Cable", "gray"],
    ),
  },
  { name: "Since", type: "date" },
  { name: "Visit", type: "date" },
  { name: "Who", type: "user" },
  { name: "Readings", type: "link" },
  {
    name: "Words for the grower",
    type: "ai",
    options: {
      promptTemplate: "Write to the grower of {{Station}} ({{Off by}} °C too warm, needs: {{Needs}})",
      agentSlug: "almanac",
      agentName: "Almanac",
      model: "vantel-llm/reasoning",
      outputType: "text",
    },
  },
];

/** Station, status, degrees, what it needs, since and until when in days from now, and who goes there. */
type Row = [string, string, number, string[], number, number | null, string | null];

/**
 * The second row from the top of the terrace reads: 2.3 °C too warm, since four days ago (-4),
 * visit in four days (4). A null visit or person leaves that cell out of the item.
 */
const rows: Row[] = [
  ["14 Kellerweg", "On the way", 2.9, ["Probe"], -3, 0, "wim"],
  ["17 Hohe Mauer", "On the way", 2.7, ["Probe", "Shield"], -3, 0, "wim"],
  ["22 Sonnenuhr, upper terrace", "To visit", 2.3, ["Battery"], -4, 4, "leila"],
  ["31 Am Steinbruch", "To visit", 1.9, ["Firmware"], -2, 5, "tomasz"],
  ["08 Brunnenstube", "To visit", 1.8, ["Firmware"], -1, 5, "tomasz"],
  ["35 Obere Kehr", "To visit", 1.7, ["Firmware", "Cable"], -1, 6, "leila"],
  ["12 Pfaffenlay", "To visit", 1.4, ["Firmware"], -1, null, null],
  ["27 Ritterpfad", "To visit", 1.2, [], 0, null, null],
  ["05 Fährhaus", "Waiting for parts", 2.1, ["Shield"], -6, 11, "wim"],
  ["19 Kapellenberg", "Waiting for parts", 1.6, ["Probe"], -2, 11, "wim"],
  ["33 Rosengarten, row below the chapel", "Waiting for parts", 1.1, ["Cable"], -1, 13, "maximiliane"],
  ["02 Alter Zoll", "Done", 0.1, ["Firmware"], -5, -1, "tomasz"],
  ["11 Kirchensteig", "Done", 0, ["Firmware"], -5, -1, "tomasz"],
  ["24 Elisenruh", "Done", 0.2, ["Probe"], -5, -2, "wim"],
];
/**
 * These must match the station text in the rows exactly. Matching items are added in the agent's
 * name, the others in a person's.
 */
const foundByAgent = ["08 Brunnenstube", "35 Obere Kehr", "12 Pfaffenlay"];
/**
 * Keyed by the same station text. A station without an entry gets no value in its "ai" column.
 */
const told: Record<string, string> = {
  "14 Kellerweg":
    "Your station reads 2.9 °C too warm. Wim changes the probe today; until then, trust the thermometer in the row.",
  "17 Hohe Mauer": "Your station reads 2.7 °C too warm. Wim brings a new probe and a new shield this afternoon.",
};

/** A list that has grown: every kind of column, a view of its own, and an agent that helps. */
export function fillLists(engine: Engine, now: number): void {
  fillWarmStations(engine, now);
  const { channels, lists } = engine;
  const firmware = channels.bySlug("firmware");
  if (!firmware) return;
  const sprint = lists.create(firmware.id, "Firmware 4.2.2", "sprint", null);
  const steps: [string, string, number, string][] = [
    ["Read the offset when the sensor is warm", "Done", 3, "tomasz"],
    ["Restart without losing the clock", "In work", 5, "emeka"],
    ["Try it on one station for a night", "To do", 1, "tomasz"],
  ];
  for (const [title, status, points, who] of steps)
    lists.addItem(
      sprint,
      valuesOf(sprint, { Title: title, Status: status, Points: points, Assignee: idOf(who) }),
      idOf(who),
    );
}

/**
 * Swaps column names for column ids. A name that the list lacks and a null value are both dropped,
 * while 0 and an empty array stay: "11 Kirchensteig" keeps its "Off by" of 0.
 */
const valuesOf = (list: List, values: Record<string, unknown>): Item["fieldValues"] =>
  Object.fromEntries(
    Object.entries(values).flatMap(([name, value]) => {
      const id = list.columns.find((column) => column.name === name)?.id;
      return id === undefined || value === null ? [] : [[id, value]];
    }),
  );

function fillWarmStations({ agents, channels, lists }: Engine, now: number): void {
  const channel = channels.bySlug("frost-alerts");
  const almanac = agents.find("almanac");
  if (!channel || !almanac) return;
  const made = lists.create(channel.id, "Warm stations", "bug_tracker", null);
  // Works on a copy of the created list, with its columns replaced by the ones above. Their new
  // ids must exist before idsOf and valuesOf search them.
  const list: List = {
    ...made,
    description: "Every station that reads more than 1 °C above its neighbours, what it needs and who drives out",
    todoMode: true,
    columns: columns.map((column, index) => ({ ...column, id: newId("col"), isPrimary: index === 0 })),
  };
  const idsOf = (...names: string[]) =>
    names.flatMap((name) => list.columns.find((column) => column.name === name)?.id ?? []);
  // Destructuring relies on the order of the names. Both columns exist, so the defaults only
  // satisfy the types.
  const [status = null, offBy = ""] = idsOf("Status", "Off by");
  // The filter keeps readings from 1 °C up, so the three "Done" rows (0.1, 0 and 0.2) fall out and
  // eleven remain, sorted from 2.9 down to 1.1.
  list.views = [
    {
      id: newId("view"),
      name: "Before the weekend",
      isDefault: true,
      layout: "table",
      filters: [{ columnId: offBy, operator: "gte", value: "1" }],
      sortBy: [{ columnId: offBy, direction: "desc" }],
      groupBy: status,
      visibleColumns: idsOf("Station", "Off by", "Needs", "Who", "Words for the grower"),
    },
  ];
  // Saved before the first item is added, since the items refer to the new column ids.
  lists.save(list, null);
  for (const [station, state, degrees, needs, since, visit, who] of rows) {
    const words = told[station];
    const ranAt = now - 40 * 60_000;
    // "12 Pfaffenlay" has no visit, no person and no text, so six of its nine columns get a value.
    // The link takes the first two characters of the station, which therefore has to begin with
    // its two-digit number.
    const item = valuesOf(list, {
      Station: station,
      Status: state,
      "Off by": degrees,
      Needs: needs,
      Since: dateIn(since, now),
      Visit: visit === null ? null : dateIn(visit, now),
      Who: who && idOf(who),
      Readings: { url: `https://stations.example/${station.slice(0, 2)}`, label: "Last night" },
      "Words for the grower": words
        ? { result: words, status: "done", ranAt, ms: 2100, estTokens: 51, model: "vantel-llm/reasoning" }
        : null,
    });
    lists.addItem(list, item, foundByAgent.includes(station) ? almanac.id : idOf("ines"));
  }
}
