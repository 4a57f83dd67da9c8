/*
 * Checks how wire records of a mission become the projection that the screens use, and how its
 * status is named and its tasks are grouped. Each case overrides a few fields of a sample record,
 * so a test names only what matters to it. A record of the wrong schema or id is refused whole,
 * while an odd field inside a good record falls to a default or is dropped.
 */
import { expect, it } from "vitest";
import { missionIdOf } from "../../../agents/mission-id-of";
import { MISSION_ID, wireMission, wireRead } from "../testing/sample-mission";
import { groupMissionChildren, missionStatusInfo, parseMissionProjection, parseMissionReadResponse } from ".";

/**
 * Throws on a refused record, so the tests below work on a mission that is not null.
 */
const read = (fields: object) => {
  const mission = parseMissionProjection(wireMission(fields));
  if (!mission) throw new Error("The mission was refused");
  return mission;
};

it.each([
  ["another version", { schema: "MissionProjection@2" }],
  ["no id of a mission", { cwl_mission_id: "abc" }],
])("refuses a record with %s", (_, fields) => {
  expect(parseMissionProjection(wireMission(fields))).toBeNull();
  expect(parseMissionReadResponse(wireRead(fields))).toBeNull();
});

it("reads what is there and leaves out what nobody could use", () => {
  const wait = { task_id: "t1", question: "Go on?" };
  const mission = read({
    cwl_mission_id: MISSION_ID.toUpperCase(),
    status: "completed",
    terminal: false,
    revision: "5",
    children: ["odd", ...Array.from({ length: 250 }, (_, at) => ({ task_id: `t${at}` }))],
    runs: [{ task_id: "t1" }, { task_id: "t1", run_id: "r1" }],
    blockers: [{ task_id: "t1" }],
    constraints: [{ text: "" }],
    pending_approvals: [{ approval_id: "a1" }],
    pending_inputs: [
      wait,
      {
        ...wait,
        wait_id: "w1",
        options: ["now", { id: "later" }, { label: "Nameless" }, ""],
        action_ref: "x".repeat(201),
      },
    ],
    pending_inputs_total: 7,
    artifacts: {
      items: [
        { id: "a", size_bytes: -5 },
        { id: "b", size_bytes: "5" },
      ],
    },
    verification: { status: "" },
  });
  // The status "completed" outweighs the wire's terminal false, and a revision sent as text is not
  // taken for a number.
  expect(mission).toMatchObject({ id: MISSION_ID, terminal: true, revision: null, blockers: [], constraints: [] });
  // The cut comes before the filter, as in recordsIn: "odd" uses up one of 200 places, so 199
  // tasks remain.
  expect(mission.children).toHaveLength(199);
  expect(mission.runs).toEqual([{ taskId: "t1", runId: "r1", attempt: 1 }]);
  // The total stays 7 though a single input could be read.
  expect([mission.pendingApprovals, mission.pendingInputsTotal, mission.verification]).toEqual([[], 7, null]);
  // A wait without an id is dropped, as is an option without one. An id stands in for a missing
  // label, and an overlong action_ref becomes null instead of being cut.
  expect(mission.pendingInputs).toMatchObject([
    {
      waitId: "w1",
      actionRef: null,
      options: [
        { id: "now", label: "now" },
        { id: "later", label: "later" },
      ],
    },
  ]);
  expect(mission.artifacts.items.map(({ sizeBytes }) => sizeBytes)).toEqual([0, null]);
});

it.each([
  [null, "Not synced yet"],
  ["needs_review", "Needs review"],
  ["constructor", "Constructor"],
  ["--", "Unknown status"],
])("names the status %j", (status, label) => expect(missionStatusInfo(status).label).toBe(label));

it.each([
  [{ mission: { cwl_mission_id: MISSION_ID.toUpperCase() } }, MISSION_ID],
  [{ cwl_mission_id: "abc", mission: "text" }, null],
  ["text", null],
])("finds the mission that %j belongs to", (record, id) => expect(missionIdOf(record)).toBe(id));

// Task "a" is already placed under c1 and "gone" is no child, so the c9 group ends up empty and is
// not shown. "c" is in no group and lands in "Other tasks".
it("shows each task once, by the criterion that it serves", () => {
  const groups = (fields: object) =>
    groupMissionChildren(read({ children: ["a", "b", "c"].map((task_id) => ({ task_id })), ...fields })).map(
      ({ label, children }) => [label, children.map(({ taskId }) => taskId).join("")],
    );
  const criteria = [{ id: "c1", text: "Every station is listed" }];
  expect(groups({})).toEqual([["Tasks", "abc"]]);
  expect(
    groups({
      criteria,
      work_groups: [
        { criterion: "c1", task_ids: ["b", "a"] },
        { criterion: "c9", task_ids: ["a", "gone"] },
      ],
    }),
  ).toEqual([
    ["Every station is listed", "ba"],
    ["Other tasks", "c"],
  ]);
  // With no criterion named, grouped and left-over tasks share one group, the grouped "b" first.
  expect(groups({ work_groups: [{ task_ids: ["b"] }] })).toEqual([["Not mapped to a criterion", "bac"]]);
});
