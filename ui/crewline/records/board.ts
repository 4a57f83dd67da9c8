import { recordOf } from "@core";
import { Fields } from "./fields";

export type CrewlineBoard = ReturnType<typeof parseCrewlineBoard>;

export function parseCrewlineBoard(value: unknown, name = "Board") {
  const board = new Fields(value);
  return { id: board.text("id") ?? "", name: board.text("name", "title") ?? name };
}

function parseColumn(value: unknown, at: number) {
  const column = new Fields(value);
  const id = column.text("id")?.trim();
  if (!id) return [];
  const limit = column.number("wipLimit") ?? 0;
  return [
    {
      id,
      name: column.text("name") ?? "Column",
      color: column.text("color"),
      position: recordOf(value)["position"] === null ? 0 : (column.number("position") ?? at),
      /** Absent: as many tasks as one likes. */
      wipLimit: limit > 0 ? limit : undefined,
      /** The status that a task here has. */
      mapsToStatus: column.text("mapsToStatus"),
    },
  ];
}

export type CrewlineBoardColumn = ReturnType<typeof parseBoardColumns>[number];

/** The columns of a board, in their order. */
export function parseBoardColumns(answer: unknown) {
  const columns = Array.isArray(answer) ? answer : (new Fields(answer).list("columns") ?? []);
  return columns.flatMap(parseColumn).toSorted((one, other) => one.position - other.position);
}

/** The channel that hears of a board's tasks. The service's own names, as they are also sent back. */
export type CrewlineChannelLink = ReturnType<typeof parseChannelLink>;

export function parseChannelLink(value: unknown) {
  const link = new Fields(value);
  const when = recordOf(link.value("notify_on"));
  return {
    board_id: link.text("board_id") ?? "",
    qor_channel: link.text("qor_channel") ?? null,
    notify_on: { create: when["create"] === true, status: when["status"] !== false, comment: when["comment"] === true },
  };
}
