/*
 * Holds three more channels of the sample as data, in the same form as the frost channel: growers'
 * questions, station firmware, and the planning of a rollout. They tell one story from several
 * sides, so a fact in one is often taken up in another; station 22, which stays silent after the
 * firmware update, is also the one that field support has not heard from. Messages run from oldest
 * to newest, and replies sit inside the message they answer.
 */
import { type SampleChannel, say } from "./sample-message";

export const fieldChannels: SampleChannel[] = [
  {
    slug: "field-support",
    topic: "Growers’ questions, answered the same day",
    members: ["ines", "jonas", "greta", "marit", "chiara", "leila", "wim", "almanac", "dispatch"],
    unread: 3,
    messages: [
      say("greta", "6d 08:50", "Frau Ostermeier asks whether hail can break the cover of the sensor."),
      say(
        "wim",
        "6d 09:20",
        "Up to two centimetres it holds. Above that she gets a new one, they cost us four euros.",
        {
          reactions: "👍 greta",
        },
      ),
      say("marit", "5d 11:15", "Somebody on Hohe Mauer hung laundry on the mast. It read 14 °C all morning.", {
        reactions: "😂 ines wim greta jonas tomasz, 🧺 leila",
        replies: [
          say("wim", "5d 11:19", "Warm socks. The station is right."),
          say("ines", "5d 11:32", "I called. The laundry is gone, the apology came with a bottle."),
        ],
      }),
      say(
        "chiara",
        "4d 14:02",
        "New in the guide: how to read a station by hand. https://docs.halmwetter.example/by-hand",
        {
          pinnedBy: "ines",
        },
      ),
      say("greta", "3d 09:41", "Three growers asked to be called instead of texted. Where do we note that?"),
      say("ines", "3d 09:47", "On their card, first line. @dispatch reads it from there."),
      say("dispatch", "3d 09:48", "Noted: Kessel, Thiesen and Vandeputte get a call.", {
        metadata: { trace_id: "trc_sample_calls", tool_calls: 3 },
      }),
      say("marit", "1d 15:10", "Station 22 has not answered since {3d}. The grower is away, so nobody has looked yet."),
      say("wim", "1d 15:26", "Battery, I bet. It was at 3.1 V. I can drive out this afternoon or tomorrow."),
      say(
        "greta",
        "49m",
        "Frau Ostermeier says her station is three degrees off. Is that the same thing as in #frost-alerts?",
      ),
      say("ines", "44m", "Yes, the same. A letter goes out today."),
      say(
        "ines",
        "19m",
        "@jonas-ekdahl can you call Herr Kessel yourself? He has lost buds two years running and does not want to hear it from a machine.",
      ),
    ],
  },
  {
    slug: "firmware",
    topic: "What runs on the stations, and what should",
    members: ["tomasz", "jonas", "emeka", "leila", "kofi", "solder", "almanac"],
    unread: 5,
    messages: [
      say("tomasz", "5d 10:05", "4.2.1 is built. It fixes the clock that ran ahead after a power cut."),
      say("solder", "5d 10:31", "All 208 tests pass. The image is 14 KB smaller than 4.2.0.", {
        metadata: { trace_id: "trc_sample_build_421", tool_calls: 4 },
        reactions: "🚀 tomasz emeka",
      }),
      say("emeka", "3d 09:30", "Going out to all stations now, three at a time."),
      say("emeka", "3d 11:58", "Done. 37 of 38 answered, 22 did not come back."),
      say("kofi", "2d 13:20", "Does anybody know why the offset table is read so early? Line 212 in `boot.c`."),
      say("tomasz", "2d 13:34", "Because nobody thought of a sensor that is colder than the air. Me, that is.", {
        reactions: "🫣 kofi emeka",
      }),
      say(
        "emeka",
        "1d 10:12",
        "Idea: wait until two readings differ by less than 0.1, then read the table.\n\n```c\nwhile (fabsf(temp() - last) > 0.1f) last = temp(), sleep_ms(500);\n```",
        {
          replies: [
            say(
              "tomasz",
              "1d 10:40",
              "In a storm that never ends. Let’s take 40 seconds flat, the data sheet says 38.",
            ),
            say("emeka", "1d 10:44", "Agreed. Boring and right."),
          ],
        },
      ),
      say("Build", "1d 17:05", "Build 4.2.2 passed.", {
        metadata: {
          source: "webhook",
          event: "build.finished",
          blocks: [
            { type: "header", text: "4.2.2 is built" },
            {
              type: "table",
              columns: [
                { key: "suite", label: "Suite" },
                { key: "passed", label: "Passed", align: "right" },
                { key: "time", label: "Seconds", align: "right" },
              ],
              rows: [
                ["clock", 64, 3.1],
                ["offset", 212, 8.4],
                ["radio", 41, 19.6],
              ],
            },
          ],
        },
      }),
      say("kofi", "47m", "Reviewed, two small things in the comments. Otherwise good."),
      say("tomasz", "32m", "Both done. @solder please get 4.2.2 ready for the eleven that read too warm."),
      say("solder", "31m", "It is ready. I install it at 22:00, three at a time, once somebody allows it.", {
        metadata: { trace_id: "trc_sample_deploy", tool_calls: 1 },
      }),
      say("emeka", "12m", "I stay until the first three are back."),
    ],
  },
  {
    slug: "moselle-north-slope-rollout-spring-planning",
    topic: "38 stations until the vines bud",
    members: ["maximiliane", "jonas", "tomasz", "leila", "wim", "odile", "jelka", "ossen-orchestrator", "almanac"],
    unread: 9,
    messages: [
      say("maximiliane", "6d 10:00", "The municipality gave us leave for the last 24 masts. We can start on {2d}.", {
        reactions: "🎉 jonas leila wim odile jelka tomasz",
      }),
      say(
        "odile",
        "6d 10:18",
        "The growers’ cooperative wants one station on each terrace, not one on each second one.",
      ),
      say(
        "leila",
        "5d 14:25",
        "What it costs either way:\n\n| | Stations | Per year |\n|---|--:|--:|\n| each second terrace | 24 | € 7,200 |\n| every terrace | 41 | € 12,300 |",
      ),
      say("maximiliane", "5d 15:02", "Decided with the cooperative: 24 now, the rest after the harvest.", {
        pinnedBy: "maximiliane",
      }),
      say(
        "wim",
        "4d 08:15",
        "Mounting plates for the steep rows are at the printer. 30 degrees, 35 and one for the stairs.",
      ),
      say(
        "jelka",
        "3d 16:40",
        "I marked the first nine sites. The path above Sonnenuhr is closed, we have to come from below.",
      ),
      say("wim", "2d 17:20", "Eight stand, one mast was too short.", { reactions: "💪 maximiliane jonas" }),
      say("jelka", "110m", "Today: rows 31 to 38. Meeting at the chapel at ten."),
      say("odile", "104m", "The cooperative lends us the small tractor. The key hangs in the press house."),
      say("wim", "98m", "Which one is the press house?"),
      say("odile", "97m", "The one that smells like it."),
      say("leila", "80m", "Three of the new stations already report. 44, 45 and 47."),
      say("almanac", "79m", "44, 45 and 47 agree with their neighbours within 0.2 °C."),
      say("jelka", "62m", "46 has no signal behind the wall. Moving it two metres up."),
      say("maximiliane", "40m", "Please take a picture of every mast for the insurer."),
      say("jelka", "26m", "46 reports now."),
    ],
  },
];
