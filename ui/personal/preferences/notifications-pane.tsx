/*
 * Shows the notification settings of this computer and sends each change on to be stored.
 * `useNotificationSettings` is called once, in `NotificationsPane`, and its whole result is spread
 * into the Do Not Disturb and channel parts, so they share one state and one `failed` flag. Those
 * parts keep nothing themselves: they draw from `settings` and report through the setters. Run
 * steering stands apart and takes nothing from that hook.
 */
import { Chip, Field, FieldNote, ShownPart } from "@core";
import type { ChannelListEntry } from "@shared/bridge";
import { Fragment } from "react";
import { DND_WEEKDAYS, hasDay, toggleDay } from "./dnd-schedule";
import { PreferenceRow, PreferenceSwitch } from "./preference-controls";
import { RunSteeringToggle } from "./run-steering-toggle";
import { type ChannelFlag, useNotificationSettings } from "./use-notification-settings";

/**
 * Taken from the hook's return type, so a setter added or renamed there reaches the parts below
 * without a second declaration.
 */
type Settings = ReturnType<typeof useNotificationSettings>;

/** What this computer notifies about, and when. */
export function NotificationsPane() {
  const notifications = useNotificationSettings();
  const { settings, failed, setEnabled } = notifications;
  // When this is false, the fieldset below disables the buttons and inputs inside it natively,
  // while their stored values stay visible. The main switch must stay outside that fieldset, or it
  // could not be turned on again.
  const { enabled } = settings;
  return (
    <>
      <PreferenceRow
        label="Notifications"
        hint={enabled ? "You will be notified of new activity." : "All notifications are turned off."}
      >
        <PreferenceSwitch label="Notifications" checked={enabled} onChange={setEnabled} />
      </PreferenceRow>
      <RunSteeringToggle />
      <fieldset className="pref-group" disabled={!enabled} aria-disabled={!enabled}>
        <DoNotDisturb {...notifications} />
        <Channels {...notifications} />
      </fieldset>
      {failed && (
        <FieldNote error className="pref-failed">
          Could not save. Try again.
        </FieldNote>
      )}
    </>
  );
}

/**
 * `as const` keeps the field names as literals, so that `schedule[field]` is typed and one piece
 * of markup serves both times.
 */
const TIMES = [
  { field: "start_time", label: "From" },
  { field: "end_time", label: "To" },
] as const;

/**
 * Each change passes `setSchedule` just the fields that differ, such as `{ days: "mon,sun" }` or
 * `{ end_time: "07:30" }`; the rest of the schedule is not repeated.
 */
function DoNotDisturb({ settings: { schedule }, setSchedule }: Settings) {
  // The schedule stores 0 or 1, while the switch works with booleans; the value is converted here
  // and back again in `onChange`. Days and times are drawn only while it is on.
  const isOn = Boolean(schedule.enabled);
  return (
    <>
      <PreferenceRow label="Do Not Disturb" hint="Mute notifications on a schedule.">
        <PreferenceSwitch
          label="Do Not Disturb"
          checked={isOn}
          onChange={(enabled) => setSchedule({ enabled: enabled ? 1 : 0 })}
        />
      </PreferenceRow>
      {isOn && (
        <div className="pref">
          {/* biome-ignore lint/a11y/useSemanticElements: a fieldset's legend would break the name out of the line */}
          <span className="days" role="group" aria-label="Days">
            {DND_WEEKDAYS.map(({ key, letter, name }) => (
              <Chip
                key={key}
                aria-label={name}
                title={name}
                pressed={hasDay(schedule.days, key)}
                onChange={() => setSchedule({ days: toggleDay(schedule.days, key) })}
              >
                {letter}
              </Chip>
            ))}
          </span>
          <span className="pref-times">
            {TIMES.map(({ field, label }) => (
              <Fragment key={field}>
                <span className="meta">{label}</span>
                <Field
                  type="time"
                  className="fit"
                  aria-label={label}
                  value={schedule[field]}
                  onChange={(event) => setSchedule({ [field]: event.target.value })}
                />
              </Fragment>
            ))}
          </span>
        </div>
      )}
    </>
  );
}

/**
 * The visible text is the same for every channel, so `nameOf` puts the channel into the accessible
 * name and tells the switches apart.
 */
const CHANNEL_SWITCHES: readonly { flag: ChannelFlag; text: string; nameOf: (channel: string) => string }[] = [
  { flag: "mention_only", text: "Mentions only", nameOf: (channel) => `Mentions only in ${channel}` },
  { flag: "muted", text: "Mute", nameOf: (channel) => `Mute ${channel}` },
];

function Channels({ settings: { channels, rows }, setChannelFlag }: Settings) {
  // A channel without a row counts as off for both flags. With one row `{ channel_slug: "lab",
  // muted: 1, mention_only: 0 }`, Lab shows "Mute" on and "Mentions only" off, and other channels
  // show both off.
  const isOn = ({ slug }: ChannelListEntry, flag: ChannelFlag) =>
    rows.some((row) => row.channel_slug === slug && row[flag] === 1);
  return (
    <>
      <h3 className="pref-caption">Channels</h3>
      {channels.length === 0 && <p className="pref faint">No channels yet.</p>}
      <ShownPart of={channels}>
        {(channel) => (
          <div key={channel.slug} className="pref pair">
            <span className="pref-text cut" title={channel.name}>
              {channel["type"] !== "dm" && "# "}
              {channel.name}
            </span>
            {CHANNEL_SWITCHES.map(({ flag, text, nameOf }) => (
              <span key={flag} className="pref-switch">
                <span className="meta">{text}</span>
                <PreferenceSwitch
                  label={nameOf(channel.name)}
                  checked={isOn(channel, flag)}
                  onChange={(on) => setChannelFlag(channel, flag, on)}
                />
              </span>
            ))}
          </div>
        )}
      </ShownPart>
    </>
  );
}
