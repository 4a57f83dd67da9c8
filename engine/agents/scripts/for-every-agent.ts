/*
 * Scripts that answer by the form of a message and not by the agent who got it. Apart from "in one
 * line", their patterns hold to the beginning of the message, so the same words further inside it
 * set nothing off. Most catch the rest of the message as an argument, call one tool with it and
 * word the outcome, often with a separate sentence for an error. Some draw on the third argument
 * of run instead, which tells what the person has in view and what the agent was briefed with.
 */
import { choice } from "./choices";
import { heed, type Script, say } from "./script";

/** Words that show each thing an agent can do in a channel, whoever is asked. */
export const forEveryAgent: Script[] = [
  choice,
  {
    when: /^An item of a list has changed.*?"list": "(.+?)"/s,
    // The pattern may run across line breaks and takes the first "list" entry it meets, up to the
    // next quotation mark.
    run: (stage, [, list]) => say(stage, `I have seen what changed in **${list}**. Nothing there is overdue.`),
  },
  {
    when: /\bin one (line|sentence)\b/i,
    run: (stage) => say(stage, "Settle who does it and by when; the rest follows from that."),
  },
  {
    when: /^fail\b/i,
    async run(stage) {
      await say(stage, "I ask for the forecast.");
      const { result } = await stage.callTool("old_forecast", { days: 1 });
      // Thrown after something was said and a tool was called, so the run fails with text already
      // written. QuietWork, for one, still passes that text on when it ends the run.
      throw new Error(String(result));
    },
  },
  {
    when: /^(take your time|be slow)\b/i,
    async run(stage) {
      for (let step = 1; step <= 20; step++) {
        stage.step(step, 20);
        // The space at the end keeps the sentences of the twenty rounds apart, since they run on
        // in one text.
        await say(stage, `Station ${step} is checked. `);
        await stage.callTool("read_station", { station: step });
        await heed(stage);
      }
    },
  },
  {
    when: /^connect\b/i,
    async run(stage) {
      await stage.callTool("weather_archive", { since: 1951 });
      await say(stage, "I need your account at the Weather Archive for this.");
    },
  },
  {
    when: /^ask (me|us)\b/i,
    async run(stage) {
      const answer = await stage.ask({
        title: "Which stations first?",
        description: "Loading takes a station off the air for two minutes. Frost is likely from 03:00 on.",
        type: "choice",
        skippable: true,
        allow_custom: true,
        options: [
          { value: "warm", label: "The 11 warm ones" },
          { value: "one", label: "One test station", description: "14 Kellerweg, Ines stands next to it" },
          { value: "all", label: "All 38" },
        ],
      });
      // Speaks the value and not the label: choosing "The 11 warm ones" gives "Good, **warm** it
      // is." As allow_custom is set, the value may also be the person's own words. Every other
      // kind of answer, a skip among them, means waiting; QuietStage always skips.
      await say(stage, answer.kind === "value" ? `Good, **${answer.value}** it is.` : "Then I wait until tomorrow.");
    },
  },
  {
    when: /^(suggest|recommend) an app\b(.*\bbarrel)?/i,
    async run(stage, [, , barrel]) {
      // The second group is there only when "barrel" follows as the beginning of a word: "suggest
      // an app for my barrels" gets the barrel book, "suggest an app" the diary.
      const reason = barrel ? "You asked what lies in which barrel." : "You ask for frost nights again and again.";
      await stage.callTool("suggest_app", { app_id: barrel ? "barrel-book" : "frost-diary", reason });
      await say(stage, "This one would do it.");
    },
  },
  {
    when: /^what am i looking at\b/i,
    run: (stage, _, { view }) =>
      say(stage, view ? `You have ${view} before you.` : "I see nothing but this conversation."),
  },
  {
    when: /^(open|make|create) a task\b[:\s]*(.*)/i,
    async run(stage, [, , title]) {
      // The pattern drops colons and spaces before the title: "open a task: Clean the mast" gives
      // "Clean the mast". With nothing after it the title is empty, and the usual one stands in.
      const { result, isError } = await stage.callTool("task_create", { title: title || "Look at station 22" });
      await say(
        stage,
        isError ? `That did not work: ${String(result)}` : `${Object(result).taskKey} is open. I take it.`,
      );
    },
  },
  {
    when: /^call the connector ([^/\n]+)(?:\/(\S*))?$/i,
    async run(stage, [, name = "", path = ""]) {
      // The first slash parts name and path: "call the connector weather/today?days=2" gives
      // "weather" and "today?days=2". Without a slash the path is empty.
      const { result, isError } = await stage.callTool("call_connector", { name: name.trim(), path });
      await say(
        stage,
        isError ? `That did not work: ${String(result)}` : `It says:\n\n\`\`\`\n${String(result)}\n\`\`\``,
      );
    },
  },
  {
    when: /^(take care of|see to it that|every (?:day|morning|monday))\b[,:\s]*(.+)/i,
    async run(stage, [, how = "", wanted = ""]) {
      const goal = wanted.charAt(0).toUpperCase() + wanted.slice(1);
      const everyDay = { kind: "daily", value: "07:00", timezone: "Europe/Berlin" };
      // Monday is tested first, because "every monday" begins with "every" too and would otherwise
      // become a daily schedule. "Every morning" gives 07:00 daily; "take care of" gives no
      // schedule.
      const schedule = /monday/i.test(how)
        ? { ...everyDay, weekdays: "1" }
        : /^every/i.test(how)
          ? everyDay
          : undefined;
      const wish = {
        goal,
        success_criteria: ["We know what is missing", "It is written down for the others"],
        schedule,
      };
      const { result, isError } = await stage.callTool("delegate_mission", wish);
      await say(stage, isError ? String(result) : "I would make this a mission. Have a look, and say whether I may.");
    },
  },
  {
    when: /^(add|propose) (more )?tasks\b[:\s]*(.*)/i,
    // The groups passed over are the verb and the optional "more "; what the tasks are about is
    // the third.
    async run(stage, [, , , about]) {
      const title = about || "Look over what has come of it";
      const task = { title, acceptance_criteria: [`Somebody has read it: ${title}`], capability: "research" };
      const { result, isError } = await stage.callTool("propose_mission_tasks", { tasks: [task] });
      await say(stage, isError ? String(result) : "This would help the mission along.");
    },
  },
  {
    when: /^(make|write|save) (me )?(a )?(file|table|report)\b/i,
    async run(stage) {
      const { result } = await stage.callTool("compare_neighbours", { from: "20:00", to: "06:00" });
      // Each field of the result becomes a row of its own: { compared: 38 } gives "compared,38".
      const rows = Object.entries(Object(result)).map(([name, value]) => `${name},${String(value)}`);
      // Has to come before the message, whose link needs the id.
      const id = stage.saveFile({ title: "Last night", kind: "csv", content: `what,value\n${rows.join("\n")}\n` });
      await say(stage, `Here is [last night](artifact:${id}) as a table.`);
    },
  },
  {
    when: /^remember (?:for the team |for all |that )*(.+)/i,
    // The pattern strips its opening phrases however many there are: of "remember for the team
    // that frost comes early" only "frost comes early" is kept.
    async run(stage, [, content = ""]) {
      const { isError } = await stage.callTool("remember_for_team", { content, category: "fact" });
      await say(
        stage,
        isError ? "I could not note this." : "I remember this for everybody as soon as somebody saves it.",
      );
    },
  },
  {
    when: /^what (holds here|are the rules|are your instructions)\b/i,
    run(stage, _, { briefing }) {
      // A missing briefing, or one that gives nothing, becomes an empty object, so that the answer
      // falls to "Nobody has told me any rules".
      const { instructions } = briefing?.() ?? {};
      return say(
        stage,
        instructions ? `I keep to this here:\n\n${instructions}` : "Nobody has told me any rules for this place.",
      );
    },
  },
  {
    when: /^what do you (remember|know)\b/i,
    async run(stage, _, { briefing }) {
      const { memory } = briefing?.() ?? {};
      const { result } = await stage.callTool("recall_team_notes", {});
      const { notes } = Object(result);
      const lines = Array.isArray(notes) ? notes.map((note) => `- ${note}`).join("\n") : "";
      // Each part is empty when its source is, and drops out below with its heading. Only when
      // both are gone does the last sentence appear.
      const known = [lines && `The team has told me:\n\n${lines}`, memory && `Of this place I know:\n\n${memory}`];
      await say(stage, known.filter(Boolean).join("\n\n") || "Nobody has told me anything for the team yet.");
    },
  },
  {
    when: /^show (me )?(a )?form\b/i,
    // The form is part of the message's text. The run ends once it is said and does not wait for
    // anybody to fill it in.
    async run(stage) {
      await say(
        stage,
        `Tell me about the new station:

[block:form id="new-station" title="New station" submitLabel="Plan it"]
[input name="street" label="Street or row" placeholder="Kellerweg"]
[select name="mast" label="Mast"]
[option value="short" label="2 m"]
[option value="long" label="4 m, above the vines"]
[/block]`,
      );
    },
  },
];
