/*
 * Holds one channel of the sample as plain data: its members, and a conversation about frost
 * alerts from six days ago to within the last hour. Messages stand from oldest to newest, with
 * ages given as days and a clock time or as minutes, and the replies of a thread follow the same
 * order inside their parent. Some messages carry a `trace_id` that ties them to a run;
 * "trc_sample_night" is the one the runs test opens. The picture in the thread is the same one the
 * steering routes serve as an agent's screen.
 */
import { nightPicture } from "./night-picture";
import { type SampleChannel, say } from "./sample-message";

/**
 * The figures belong together, so change them together. Station 14 reports 2.1 while the row has
 * −0.8, a gap of 2.9 degrees, and this pair stands in the message about the missing alerts, in the
 * boot log and in the table. Authors, and those who react or pin, are named by the slugs in
 * `members`; "Forecast" is no member and comes in as a webhook. In `reactions` a comma separates
 * one emoji with its people from the next. Template strings keep their line breaks, so their lines
 * start at the margin: indentation would become part of the text.
 */
export const frostAlerts: SampleChannel = {
  slug: "frost-alerts",
  topic: "Night temperatures and who gets woken. On call this week: Tomasz",
  members: [
    ...["jonas", "ines", "tomasz", "leila", "maximiliane", "wim", "anneke", "chiara", "greta", "marit", "piet"],
    ...["almanac", "dispatch", "ossen-orchestrator"],
  ],
  unread: 0,
  messages: [
    say(
      "ines",
      "6d 09:05",
      `Who gets woken, and in which order:

1. The person on call, at 0.0 °C in any row
2. Whoever is on call next, when nobody answers within ten minutes
3. Jonas

Growers get a text message at 1.0 °C, falling.`,
      { pinnedBy: "tomasz", reactions: "👍 tomasz leila wim jonas" },
    ),
    say("tomasz", "6d 09:11", "I take this week. Phone is on from 18:00.", { reactions: "🙏 ines leila" }),
    say("Forecast", "5d 16:30", "Frost is likely on the lowest rows tonight.", {
      metadata: {
        source: "webhook",
        event: "forecast.frost",
        blocks: [
          { type: "header", text: "Frost is likely tonight", url: "https://forecast.halmwetter.example/moselle" },
          {
            type: "section",
            fields: [
              { k: "Coldest hour", v: "04:00", icon: "clock" },
              { k: "In the row", v: "−1.2 °C", icon: "info" },
            ],
          },
          { type: "context", elements: [{ type: "status", status: "new", text: "north slope" }] },
        ],
      },
    }),
    say("tomasz", "4d 04:12", "0.3 °C at Sonnenuhr, −0.4 in the row. Growers have their texts, I am on the road."),
    say("tomasz", "4d 07:40", "All quiet since six. Nobody lost anything as far as I hear.", {
      reactions: "☕ ines jonas marit, 🙌 leila",
    }),
    say("greta", "4d 09:02", "Herr Kessel says thank you. He also says four in the morning is a good time to be told."),
    say("leila", "3d 10:20", "The night lows since January as a table, for whoever plans the fans.", {
      file: {
        name: "night-lows.csv",
        type: "text/csv",
        content: "date,station,low\n2026-01-14,14,-3.1\n2026-01-15,14,-2.2\n2026-02-02,17,-4.0\n2026-02-03,22,-3.4\n",
      },
    }),
    say("marit", "3d 10:31", "Can we have the ones from the upper terrace apart? They never see the sun before ten."),
    say("leila", "3d 10:44", "Done, second sheet. Station 22 is on its own there."),
    say(
      "wim",
      "1d 16:20",
      `Before the weekend, from the growers’ meeting:

- alerts by text message, not by e-mail, from 22:00 on
- one threshold per slope instead of one per village
- [the list of numbers](https://docs.halmwetter.example/growers) is up to date`,
    ),
    say(
      "dispatch",
      "1d 16:24",
      "I changed the alerts to text messages from 22:00 on. 38 growers have a number, two do not.",
      {
        metadata: { trace_id: "trc_sample_alert_rules", tool_calls: 2 },
        reactions: "👍 wim",
      },
    ),
    say(
      "ines",
      "58m",
      "Three growers on the north slope got no frost alert last night. The stations said 2.1 °C at four; in the row it was −0.8.",
    ),
    say("ines", "57m", "I called all three. Two lost buds on the lowest rows.", {
      reactions: "🙏 tomasz leila wim jonas, 👀 greta marit",
      replies: [
        say(
          "tomasz",
          "50m",
          "The offset is read before the sensor is warm:\n\n```\n04:00:02  boot    fw 4.2.1\n04:00:03  offset  table v7 read\n04:00:41  temp    2.1  raw -0.8\n```",
        ),
        say("jonas", "49m", "How many stations have it?"),
        say(
          "almanac",
          "48m",
          `| 04:00 today | Station | In the row |
|---|--:|--:|
| 14 Kellerweg | 2.1 | −0.8 |
| 17 Hohe Mauer | 1.6 | −1.1 |
| 22 Sonnenuhr, upper terrace | 1.9 | −0.4 |`,
          { metadata: { trace_id: "trc_sample_night", tool_calls: 1 } },
        ),
        say("leila", "41m", "Temperaturkompensationstabellenaktualisierung.", { file: nightPicture }),
        say("tomasz", "34m", "4.2.2 waits 40 seconds before it reads the table. It can go out tonight.", {
          broadcast: true,
          reactions: "🎉 ines jonas",
        }),
      ],
    }),
  ],
};
