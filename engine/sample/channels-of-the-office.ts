/*
 * Holds the office channels and the direct messages of the sample as plain data; nothing here
 * touches the engine. fillWorkspace hands each entry to fillChannel, which turns it into a
 * channel, its members and its messages. Members and speakers are given by key: those in
 * samplePeople become users, other members become agents. Times count back from the moment of
 * filling: "6d 08:30" is a clock time six calendar days ago, "75m" simply 75 minutes ago. The
 * messages are sorted by these times before they are posted, so a new one may stand anywhere in
 * its list.
 */
import { type SampleChannel, say } from "./sample-message";

/**
 * Jonas stands first because the order counts in a member list: fillChannel makes the first one
 * the channel's creator and an admin, and lets each next one join a millisecond later. The 17 keys
 * have to match those in samplePeople. A key that is not found there joins as an agent, so a
 * misspelt "dagni" would become the member `agt_dagni`, while a reaction with that key would point
 * to a user `usr_dagni`.
 */
const everybody = [
  ...["jonas", "ines", "tomasz", "leila", "maximiliane", "wim", "anneke", "chiara", "dagny", "emeka", "greta", "jelka"],
  ...["kofi", "lotte", "marit", "odile", "piet"],
];

/**
 * `unread` counts for jonas alone and leaves out his own and system messages. In orders, 12 puts
 * his mark on lotte's "170m", and the twelve from piet's "161m" to lotte's "22m" stay unread. New
 * talk at the end moves the mark along, so raise the number if the old messages are to stay unread
 * too. In works-council he is no member, and a number there would change nothing. In `reactions`
 * an emoji is followed by the keys of people, with ", " before the next emoji. "{13d}" becomes the
 * weekday of 13 days ago.
 */
export const officeChannels: SampleChannel[] = [
  {
    slug: "office",
    topic: "Keys, coffee, the printer",
    members: [...everybody, "scribe"],
    unread: 4,
    messages: [
      say("dagny", "6d 08:30", "The coffee machine wants to be descaled. It says so in three languages."),
      say("piet", "6d 08:34", "I did it on {13d}. It is just lonely.", { reactions: "😂 dagny chiara greta, ☕ wim" }),
      say(
        "maximiliane",
        "5d 12:00",
        "Friday we close at three, the floor gets oiled. Please take plants and cables off it.",
        {
          pinnedBy: "dagny",
        },
      ),
      say("kofi", "4d 12:25", "Lunch on the roof? It has 19 degrees up there, says station 1.", {
        reactions: "☀️ jelka odile leila emeka tomasz, 🧀 chiara",
        replies: [say("tomasz", "4d 12:27", "Station 1 runs 4.2.1."), say("kofi", "4d 12:28", "Then take a jacket.")],
      }),
      say(
        "anneke",
        "2d 09:10",
        "Whose bicycle stands in front of the meter cupboard? The electrician would like to come in.",
      ),
      say("emeka", "2d 09:12", "Mine, sorry, coming."),
      say("scribe", "1d 09:00", "Reminder: the spring letter needs your corrections by tomorrow evening."),
      say("lotte", "1d 11:45", "The printer prints again. It was the drawer, as always."),
      say("dagny", "75m", "A parcel for Tomasz. It ticks."),
      say("tomasz", "73m", "That is the old rain gauge. Please do not call anybody."),
      say("chiara", "52m", "Cake in the kitchen. Marit has been here for five years today!", {
        reactions: "🎂 ines jelka jonas kofi piet wim, ❤️ greta leila",
      }),
      say("wim", "41m", "@jonas-ekdahl van keys?"),
    ],
  },
  {
    slug: "orders",
    topic: "Stations, spare sensors, batteries",
    members: ["leila", "jonas", "wim", "lotte", "piet", "porter", "ledger"],
    unread: 12,
    messages: [
      say("lotte", "5d 09:25", "Winzerhof Thiesen orders two stations and a spare battery."),
      say("ledger", "5d 09:26", "Confirmed as order 1187. Delivery with the next van."),
      say("piet", "4d 10:48", "Do we still have the short masts? Two growers ask for them."),
      say("wim", "4d 11:10", "Six, behind the ladder."),
      say("lotte", "2d 14:30", "Order 1187 is delivered and signed.", { reactions: "✅ leila" }),
      say("Shop", "7h", "New order 1191: 4 temperature probes, Weingut Kessel."),
      say("lotte", "170m", "Kessel takes four probes. Sending them with Wim."),
      say("piet", "161m", "And Vandeputte asks for a price for ten stations, delivered to Ghent."),
      say("lotte", "158m", "Ten? Who is that?"),
      say("piet", "157m", "The one with the greenhouses. He wants to know when to open the roof."),
      say("leila", "150m", "Ten percent off from eight on, and he pays the transport."),
      say("piet", "141m", "He says yes."),
      say("lotte", "140m", "Just like that?"),
      say("piet", "139m", "He had already measured the shelf."),
      say("ledger", "138m", "Offer 2231 is written. It is good until the end of the month."),
      say("lotte", "90m", "We have 14 stations left after this. Enough for the north slope, not for May."),
      say("leila", "85m", "@porter please find out what 40 probes cost, and who can deliver by next week."),
      say("porter", "84m", "€748 at Feldmann & Lohse, here on Wednesday. €856 at Brennecke, here tomorrow.", {
        metadata: { trace_id: "trc_sample_prices", tool_calls: 2 },
      }),
      say("lotte", "22m", "Kessel’s probes are in the van."),
    ],
  },
  {
    slug: "suppliers",
    topic: "Who delivers what, and who is late",
    members: ["leila", "jonas", "wim", "piet", "maximiliane", "stockroom", "ledger"],
    unread: 0,
    messages: [
      say("leila", "6d 13:00", "Brennecke Feinblech raises prices by four percent from next month on."),
      say("maximiliane", "2d 10:20", "Invoice 2231, frost fans, is paid."),
      say("piet", "2d 10:35", "The battery holders are late again. I look for a second supplier.", {
        reactions: "🙏 wim",
      }),
      say("stockroom", "2h", "40 radiation shields are ordered. They come on Thursday.", {
        metadata: { trace_id: "trc_sample_shields", tool_calls: 1 },
      }),
      say("wim", "112m", "The probe page for whoever asks: https://feldmann-lohse.example/probes/tp-40"),
    ],
  },
  {
    slug: "hiring-field-engineer",
    topic: "Two interviews on Thursday",
    isPrivate: true,
    members: ["maximiliane", "jonas", "wim", "tomasz"],
    unread: 3,
    messages: [
      say("maximiliane", "4d 15:30", "Eleven letters so far. Three of them can climb and solder."),
      say("wim", "4d 15:41", "The one with the cable cars, please."),
      say("maximiliane", "135m", "She comes on Thursday at ten, the other one at two."),
      say("tomasz", "128m", "I bring a broken station. Whoever finds out why gets a coffee."),
      say("wim", "127m", "And whoever repairs it gets the job?"),
    ],
  },
  {
    slug: "payroll",
    topic: "",
    isPrivate: true,
    members: ["maximiliane", "jonas", "leila", "payroll-desk"],
    unread: 2,
    messages: [
      say("leila", "5d 16:10", "The night hours of the last frost week are in."),
      say("maximiliane", "115m", "Tomasz has 19 of them. Please make sure that he takes the days off."),
      say("leila", "111m", "He gets Monday and Tuesday, the rest with his holidays."),
    ],
  },
  {
    slug: "frost-fans-hire-and-maintenance-upper-moselle",
    topic: "Which fan stands where, and who fills it up",
    members: ["greta", "wim", "piet", "anneke"],
    unread: 0,
    messages: [
      say("greta", "3d 08:20", "Fan 3 goes to Hohe Mauer tonight. It needs diesel."),
      say("anneke", "3d 08:45", "Filled up. The left belt squeaks."),
      say("wim", "1d 09:15", "New belt is on. It now squeaks on the right."),
    ],
  },
  {
    slug: "works-council",
    topic: "Closed until the minutes are agreed",
    isPrivate: true,
    members: ["anneke", "emeka", "marit"],
    unread: 0,
    messages: [say("anneke", "2d 16:00", "Next meeting on Thursday: night work and who gets the quiet room.")],
  },
];

/** Each between the first person and another one. */
export const directMessages: SampleChannel[] = [
  {
    slug: "ines",
    topic: "",
    members: ["jonas", "ines"],
    unread: 2,
    messages: [
      say("jonas", "1d 17:40", "Thank you for staying so long last night."),
      say("ines", "1d 17:52", "Somebody had to eat the biscuits."),
      say("ines", "36m", "Do you have ten minutes before lunch?"),
      say("ines", "35m", "It is about Herr Kessel. Nothing bad, just long."),
    ],
  },
  {
    slug: "tomasz",
    topic: "",
    members: ["jonas", "tomasz"],
    unread: 0,
    messages: [
      say("tomasz", "95m", "Can you look over the text to the growers before it goes out?"),
      say("jonas", "92m", "Sure. Send it to me."),
    ],
  },
  {
    slug: "leila",
    topic: "",
    members: ["jonas", "leila"],
    unread: 0,
    messages: [say("leila", "1d 14:05", "The weather data licence is renewed. 3 percent more, I grumbled.")],
  },
  {
    slug: "maximiliane",
    topic: "",
    members: ["jonas", "maximiliane"],
    unread: 0,
    messages: [
      say("jonas", "2d 11:30", "The bank wants to see the plan for the north slope. Can you come along on Friday?"),
    ],
  },
  {
    slug: "wim",
    topic: "",
    members: ["jonas", "wim"],
    unread: 0,
    messages: [
      say("wim", "3d 18:10", "Left the van at the back, the front wheel loses air."),
      say("jonas", "3d 18:22", "Thanks, I take the bicycle."),
    ],
  },
];
