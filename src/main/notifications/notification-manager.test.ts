/*
 * Runs the notification manager against a test desktop and a real local store, and checks which
 * toasts appear, how they read, how they are throttled and where a click leads. The desktop is
 * created before the store and the manager are imported, and all tests share these modules and
 * their throttle state. Each test therefore starts on a later day with an emptied desktop and no
 * focused window, and the settings it changed are put back afterwards.
 */
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from "vitest";
import { TestDesktop, type TestWindow } from "../../shell/test-desktop";
import { endAllAtSignOut } from "../boot/lifetimes";
import type { ChannelNotification } from "./notification-manager";

/**
 * The modules are typed here but loaded in beforeAll, because a static import would run them
 * before the desktop exists.
 */
let desk: TestDesktop;
let main: TestWindow;
let store: typeof import("../store/local-store");
let manager: typeof import("./notification-manager");
let setActiveChannel: typeof import("../realtime/active-channel").setActiveChannel;

beforeAll(async () => {
  desk = new TestDesktop();
  // The popover opens before the main window, so code that simply took the first window would fail
  // the click tests.
  desk.open({ kind: "popover" });
  main = desk.open();
  store = await import("../store/local-store");
  store.initDb();
  manager = await import("./notification-manager");
  // The parentheses are needed: a statement that begins with a brace would be read as a block.
  ({ setActiveChannel } = await import("../realtime/active-channel"));
  // The mention tests compare with this id: ["u2", "u1"] reaches the user, ["u2"] does not.
  store.setAuth("user_data", JSON.stringify({ id: "u1" }));
  store.setChannelMuted("muted", true);
  store.setChannelMentionOnly("mentions", true);
});
afterAll(() => {
  store.getDb().close();
  desk.close();
});

/** Every test has a day of its own, so that no throttle reaches from one into the next. */
let day = 0;
beforeEach(() => {
  // Only the clocks are faked, so real timers and promises go on working. Noon lies inside the
  // quiet hours of 08:00 to 20:00 used below.
  vi.useFakeTimers({ now: new Date(2026, 0, 1, 12), toFake: ["Date", "performance"] });
  // The first test runs one day after the base date, the second two days after, which is far
  // beyond the longest throttle of 10 seconds.
  vi.advanceTimersByTime(++day * 24 * 60 * 60 * 1000);
  main.flashing = false;
  main.pushes.length = 0;
  desk.notifications.length = 0;
  // Without a focused window no channel counts as being viewed, and a toast makes the main window
  // flash.
  desk.focus(null);
});
afterEach(() => {
  vi.useRealTimers();
  store.setNotificationsEnabled(true);
  store.setDndSchedule({ ...store.getDndSchedule(), enabled: false });
});

const message: ChannelNotification = { type: "message", authorName: "Ada", content: "Hello" };
const question: ChannelNotification = { type: "ask_user", authorName: "almanac", urgent: true };

describe("a channel's notification", () => {
  const normally = () => {};
  const switchedOff = () => store.setNotificationsEnabled(false);
  const inQuietHours = () =>
    store.setDndSchedule({ ...store.getDndSchedule(), enabled: true, start_time: "08:00", end_time: "20:00" });

  // The columns are the name, a preparation, the channel's slug, the notification and whether it
  // is shown. Urgency passes the switch and the quiet hours but not a muted channel, and the
  // mention rule holds back messages only.
  it.each<[string, () => void, string, ChannelNotification, boolean]>([
    ["a message", normally, "general", message, true],
    ["a message with notifications switched off", switchedOff, "general", message, false],
    ["a message in quiet hours", inQuietHours, "general", message, false],
    ["an urgent question with notifications switched off", switchedOff, "general", question, true],
    ["an urgent question in quiet hours", inQuietHours, "general", question, true],
    ["an urgent question in a muted channel", normally, "muted", question, false],
    ["a message to others where only mentions count", normally, "mentions", { ...message, mentions: ["u2"] }, false],
    ["a message to the user there", normally, "mentions", { ...message, mentions: ["u2", "u1"] }, true],
    ["an agent's answer there", normally, "mentions", { type: "agent_complete" }, true],
  ])("%s", (_, prepare, slug, notification, isShown) => {
    prepare();
    manager.showNotification(slug, slug, notification);
    expect(desk.notifications).toHaveLength(isShown ? 1 : 0);
    // The main window has no focus here, so it flashes exactly when a toast is shown.
    expect(main.flashing).toBe(isShown);
  });

  it("stays away while the user looks at the channel", () => {
    main.show();
    main.focus();
    setActiveChannel("general");
    manager.showNotification("general", "general", message);
    expect(desk.notifications).toEqual([]);
    desk.focus(null);
    // No time has passed since the refused call, so this also proves that a toast held back for a
    // viewed channel does not use up the throttle.
    manager.showNotification("general", "general", message);
    expect(desk.notifications).toHaveLength(1);
  });

  // The slug is "general" and the name "General", which shows that titles are built from the name.
  // The pair of 100 and 101 characters marks the edge where the body is cut.
  it.each<[ChannelNotification, string, string]>([
    [{ ...message, authorType: "agent" }, "@Ada in #General", "Hello"],
    [{ ...message, authorType: "agent", isDm: true }, "@Ada", "Hello"],
    [{ ...message, isDm: true, parentId: "m1" }, "Ada (thread reply)", "Hello"],
    [{ ...message, content: "x".repeat(100) }, "Ada in #General", "x".repeat(100)],
    [{ ...message, content: "x".repeat(101) }, "Ada in #General", `${"x".repeat(100)}...`],
    [{ ...message, content: "The roof\n[attachment:att_a1]" }, "Ada in #General", "The roof"],
    [{ ...message, content: "[attachment:att_a1]" }, "Ada in #General", "Sent a file"],
    [{ type: "task_created" }, "#General — New Task", "A new task was created"],
    [{ type: "ask_user" }, "⚠️ @agent needs your input — #General", "An agent is waiting for your response"],
    [{ type: "unheard_of" }, "#General", "New activity"],
  ])("%j reads %s", (notification, title, body) => {
    manager.showNotification("general", "General", notification);
    expect(desk.notifications[0]).toMatchObject({ title, body });
  });
});

const approval = (approvalId: string) => manager.showApprovalNotification({ approvalId, toolName: "send_sms" });

// Seconds count from the start of the case, not from the event before. The gaps lie on both sides
// of the limits: 1 and 2.5 around 2 seconds for a channel, 1 and 4 around 3 seconds between
// approvals. Urgent questions and a repeated approval fall within their 10 seconds.
it.each<[string, [second: number, show: () => void][], number]>([
  [
    "messages 1 s apart",
    [
      [0, () => manager.showNotification("a", "a", message)],
      [1, () => manager.showNotification("a", "a", message)],
    ],
    1,
  ],
  [
    "messages 2.5 s apart",
    [
      [0, () => manager.showNotification("a", "a", message)],
      [2.5, () => manager.showNotification("a", "a", message)],
    ],
    2,
  ],
  [
    "messages of two channels",
    [
      [0, () => manager.showNotification("a", "a", message)],
      [0, () => manager.showNotification("b", "b", message)],
    ],
    2,
  ],
  [
    "urgent questions 5 s apart",
    [
      [0, () => manager.showNotification("a", "a", question)],
      [5, () => manager.showNotification("a", "a", question)],
    ],
    1,
  ],
  [
    "two approvals 1 s apart",
    [
      [0, () => approval("1")],
      [1, () => approval("2")],
    ],
    1,
  ],
  [
    "two approvals 4 s apart",
    [
      [0, () => approval("1")],
      [4, () => approval("2")],
    ],
    2,
  ],
  [
    "one approval again after 5 s",
    [
      [0, () => approval("1")],
      [5, () => approval("1")],
    ],
    1,
  ],
  [
    "a run and a channel of one name",
    [
      [0, () => manager.showRunNotification({ traceId: "a" })],
      [0, () => manager.showNotification("a", "a", message)],
    ],
    2,
  ],
])("throttles %s", (_, events, count) => {
  let now = 0;
  for (const [second, show] of events) {
    // Only the difference is advanced: from second 0 to 2.5 that is 2500 ms, and between events of
    // the same second nothing.
    vi.advanceTimersByTime((second - now) * 1000);
    now = second;
    show();
  }
  expect(desk.notifications).toHaveLength(count);
});

it("leaves nothing on the desktop for whoever signs in next", () => {
  manager.showNotification("a", "a", question);
  // Ending the session runs the withdrawal that the manager registered when it was loaded.
  endAllAtSignOut();
  expect(desk.notifications).toEqual([]);
});

it("goes on notifying when the system's time is set back", () => {
  manager.showNotification("a", "a", message);
  vi.advanceTimersByTime(3000);
  // Three seconds have really passed, but the wall clock now reads almost an hour before the first
  // toast. Measured by it, the gap would be negative, hence below 2 seconds, and the second toast
  // would be held back.
  vi.setSystemTime(Date.now() - 60 * 60 * 1000);
  manager.showNotification("a", "a", message);
  expect(desk.notifications).toHaveLength(2);
});

it.each<[string, () => void, unknown[]]>([
  [
    "a thread reply",
    () => manager.showNotification("dev", "dev", { ...message, messageId: "m2", parentId: "m1" }),
    ["qor:navigate-channel", "dev", { messageId: "m2", threadRootId: "m1" }],
  ],
  [
    "a new task",
    () => manager.showNotification("dev", "dev", { type: "task_created" }),
    ["qor:navigate-channel", "dev", null],
  ],
  ["an approval", () => approval("7"), ["qor:navigate-approvals", { approvalId: "7" }]],
  ["a board's task", () => manager.showCrewlineNotification({ taskId: "t1" }), ["qor:navigate-crewline-task", "t1"]],
  ["a run", () => manager.showRunNotification({ traceId: "r1" }), ["qor:navigate-runs", "r1"]],
  ["a schedule", () => manager.showScheduledNotification({ runId: "r", taskId: "t" }), ["qor:navigate-scheduled", "t"]],
])("a click on %s leads there in the main window, with the popover listed first", (_, show, push) => {
  // The main window is hidden first, so the click has to show it as well as focus it.
  main.hide();
  show();
  desk.notifications[0]?.onClick?.();
  // Comparing the whole list also proves that one click sends one push.
  expect(main.pushes).toEqual([push]);
  expect(desk.focused).toBe(main);
  expect(main.visible).toBe(true);
});

// One task gives three wordings; only the status toast uses the status, and only the reply names
// the agent.
it("words a board's news by its kind", () => {
  const task = { taskId: "t", taskKey: "HW-7", agentName: "almanac", snippet: "Done" };
  const shown = (["status", "inbox", "agent_comment"] as const).map((kind, index) => {
    // The kind doubles as the task's id, giving each toast its own throttle key. Otherwise the
    // second and third would be dropped and the index would point at nothing.
    manager.showCrewlineNotification({ ...task, taskId: kind, kind, status: "in_review" });
    return desk.notifications[index];
  });
  expect(shown.map((toast) => `${toast?.title} | ${toast?.body}`)).toEqual([
    "🔔 HW-7 | Status changed → in review",
    "🔔 HW-7 | Done",
    "🤖 almanac replied | HW-7 — Done",
  ]);
});
