/*
 * Scripted replies of three agents, kept by agent in fieldAgents. Each script pairs a pattern with
 * a run, which gets the stage and the groups that the pattern caught. Most of what is said is
 * fixed text: tool results matter only where a call needs approval or where the forecast is drawn
 * as a chart. Work that takes long goes through runSession, whose outcome decides the closing
 * sentence.
 */
import type { Stage } from "../agent-mind";
import { reportOn } from "../report";
import { type Script, say } from "./script";

/** Only once somebody has given leave to run the command. */
export async function testOffset(stage: Stage): Promise<void> {
  await stage.callTool("run_tests", { suite: "offset" });
  await say(stage, "All 212 tests pass.");
}

/**
 * Shared by almanac and dispatch, so a change here changes the answer of both. The pattern is not
 * bound to whole words: "whole" fits it too.
 */
const onCall: Script = {
  when: /on call|who/i,
  run: (stage) => say(stage, "Tomasz is on call until Friday 18:00, then Leila. His phone is on."),
};

/** The agents that deal with stations, firmware and growers. */
export const fieldAgents: Record<string, Script[]> = {
  almanac: [
    {
      when: /^Write to the grower of (.{1,300}) \(([\d.]+) °C too warm, needs: (.*)\)/,
      // The three groups are the station, the degrees and what is needed. The last may be empty
      // and then gives "We come and look."; with "needs: New table" the letter says "We bring: new
      // table."
      run: (stage, [, station, degrees, needs]) =>
        say(
          stage,
          `Your station ${station} reads ${degrees} °C too warm. ${needs ? `We bring: ${needs.toLowerCase()}.` : "We come and look."} Until then, trust the thermometer in the row.`,
        ),
    },
    {
      when: /night watch/i,
      async run(stage) {
        await stage.callTool("web_fetch", { url: "https://stations.example/overview" });
        const slopes = ["North slope", "Kellerweg", "Hohe Mauer", "Sonnenuhr", "Old quarry", "River bank"];
        // Six steps of 90,000 ms each, one for each slope: nine minutes when they run one after
        // the other.
        const end = await stage.runSession({
          title: "Night watch",
          steps: slopes.map((title) => ({
            title: `${title}: every station answers`,
            output: "All answer",
            ms: 90_000,
          })),
          result: "All 38 stations answered all night.",
        });
        // Leaves before the comparison below, so that a watch that was stopped never claims that
        // all stations answered.
        if (end === "cancelled") return say(stage, "I stopped the watch. Nobody looks after the stations now.");
        await stage.callTool("compare_neighbours", { from: "20:00", to: "06:00" });
        await say(stage, "All 38 stations answered. The coldest was 14 Kellerweg with −1.2 °C at 04:00.");
      },
    },
    {
      when: /too warm|4\.2\.1|offset|neighbou?r/i,
      async run(stage) {
        // The second number is the total and has to agree with the steps announced further down,
        // here three, each just before its part of the work.
        stage.step(1, 3);
        await say(stage, "I compare every station with the three next to it.\n\n");
        await stage.callTool("compare_neighbours", { firmware: "4.2.1", from: "20:00", to: "06:00" });
        stage.step(2, 3);
        await stage.callTool("read_offset_table", { version: 7 });
        stage.step(3, 3);
        await say(
          stage,
          `**11 of 38 stations read too warm**, by 1.9 °C on average. All eleven restarted after the last update. The other 27 are right for now and will drift at their next restart, so the new table should go on all of them.

| 04:00 today | Station | In the row |
|---|--:|--:|
| 14 Kellerweg | 2.1 | −0.8 |
| 17 Hohe Mauer | 1.6 | −1.1 |
| 22 Sonnenuhr, upper terrace | 1.9 | −0.4 |`,
        );
      },
    },
    {
      when: /forecast|tonight|frost/i,
      async run(stage) {
        stage.step(1, 2);
        const { result } = await stage.callTool("forecast_grid", { hours: 8 });
        stage.step(2, 2);
        // The result maps hours to degrees. The hour stays a text and the value becomes a number:
        // { "03:00": "-0.2" } gives { x: "03:00", y: -0.2 }. A null result gives no points instead
        // of an error.
        const points = Object.entries(Object(result)).map(([x, y]) => ({ x, y: Number(y) }));
        stage.show([
          { type: "header", text: "Tonight, north slope" },
          { type: "section", text: "Below zero from about 03:00 on, coldest at 04:00. The lowest rows feel it first." },
          { type: "chart", kind: "line", y_label: "°C", series: [{ label: "In the row", points }] },
        ]);
        // Says again what the section above holds, because a stage may ignore show, as QuietStage
        // does; there only written text remains.
        await say(
          stage,
          "Below zero from about 03:00 on, coldest at 04:00 with −1.2 °C. The lowest rows feel it first.",
        );
      },
    },
    {
      when: /\bcard\b/i,
      async run(stage) {
        const outcome = await stage.callTool("invoke_mcp_tool", {
          server: "grower-directory",
          tool: "update_card",
          arguments: { grower: "Kessel", contact: "call" },
        });
        // Only the approval decides between the sentences, so a refusal ends in a plain answer and
        // not in an error.
        await say(
          stage,
          outcome.approved ? "His card says now that he wants to be called." : "I left the card as it is.",
        );
      },
    },
    {
      when: /station (\d+)/i,
      async run(stage, [, station]) {
        // The pattern catches digits as text. The tool gets a number, while the answer repeats
        // what was written: "station 07" asks for 7 and speaks of 07.
        await stage.callTool("read_station", { station: Number(station) });
        await say(stage, `Station ${station} reads 3.4 °C, the thermometer in the row 3.5. Its battery has 3.9 V.`);
      },
    },
    {
      when: /restart/i,
      async run(stage) {
        await stage.callTool("query_stations", { restarted: "since yesterday" });
        await say(stage, "Two did: station 22 at 03:40 and station 31 at 06:15. Both came back within a minute.");
      },
    },
    onCall,
  ],
  dispatch: [
    {
      when: /text|sms|tell|warn|growers/i,
      async run(stage) {
        stage.step(1, 2);
        await stage.callTool("query_growers", { list: "warm reading" });
        stage.step(2, 2);
        const outcome = await stage.callTool("send_sms", {
          target: "Growers with a warm station",
          recipients: 14,
          text: "Frost likely tonight. Your station may read up to 3 °C too warm, so please check the thermometer in the row.",
          sender: "Halmwetter",
        });
        await say(stage, outcome.approved ? "All 14 growers have the message." : reportOn("send_sms", outcome));
      },
    },
    onCall,
  ],
  solder: [
    {
      when: /install|update|4\.2\.2|deploy/i,
      async run(stage) {
        const outcome = await stage.callTool("deploy_firmware", { version: "4.2.2", stations: 11 });
        // The approval covers the whole installation and has to come before the session: without
        // it no step is started.
        if (!outcome.approved) return say(stage, reportOn("deploy_firmware", outcome));
        const end = await stage.runSession({
          title: "Install firmware 4.2.2 on 11 stations",
          description: "Three at a time. When a station misses two readings, I stop and roll back.",
          steps: [
            { title: "Back up the old offset tables", output: "11 tables saved", ms: 3000 },
            {
              title: "14 Kellerweg",
              description: "Ines stands next to it",
              output: "Reads 3.4, the row 3.5",
              ms: 6000,
            },
            { title: "The ten others", output: "All answered within three minutes", ms: 9000 },
          ],
          result: "All eleven stations run **4.2.2** and read within 0.2 °C of their row.",
        });
        // A session that was stopped may have done some of its steps, which is why this speaks of
        // the rest and not of all stations.
        await say(
          stage,
          end === "completed" ? "All eleven run 4.2.2 now." : "I stopped; the old firmware stays on the rest.",
        );
      },
    },
    {
      when: /test|patch|fix|run/i,
      async run(stage) {
        await say(stage, "I read the offset only once the sensor is warm. ");
        // Waits for a yes or no before anything runs. On QuietStage this becomes a tool call of
        // its own, whose approval is the answer.
        const allowed = await stage.requestPermission("Bash", "npm test -- offset");
        if (!allowed) return say(stage, "Then the patch stays untested for now.");
        // testOffset does not ask by itself, so whoever calls it must have the permission first,
        // as here.
        await testOffset(stage);
      },
    },
  ],
};
