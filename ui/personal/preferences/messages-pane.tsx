/*
 * Lets the user choose the clock and the form of names in messages; both values live in the shared
 * `tweaks` record, and each pick is written back through `setTweak`.
 */
import { displayNameFor, type MessageClock, type NameDisplay } from "@core";
import type { LookChoiceProps } from "./look-choices";
import { PreferenceRow, SegmentedControl } from "./preference-controls";

const CLOCKS: readonly { value: MessageClock; label: string }[] = [
  { value: "24h", label: "24-hour" },
  { value: "12h", label: "12-hour" },
];

const NAMES: readonly { value: NameDisplay; label: string }[] = [
  { value: "full", label: "Full name" },
  { value: "first", label: "First name" },
];

/**
 * Goes through `displayNameFor` with the current choice, so the hint is a live example: its text
 * follows as soon as the changed `tweaks` come back down.
 */
const SAMPLE_NAME = "Ines Haverkamp";

export const MessagesPane = ({ tweaks, setTweak }: LookChoiceProps) => (
  <>
    <PreferenceRow label="Clock" hint="How message times are shown.">
      <SegmentedControl
        label="Clock"
        options={CLOCKS}
        value={tweaks.clock}
        onChange={(clock) => setTweak("clock", clock)}
      />
    </PreferenceRow>
    <PreferenceRow
      label="Names"
      hint={`Message authors appear as "${displayNameFor(SAMPLE_NAME, tweaks.nameDisplay, false)}". Agents keep their full name.`}
    >
      <SegmentedControl
        label="Names"
        options={NAMES}
        value={tweaks.nameDisplay}
        onChange={(nameDisplay) => setTweak("nameDisplay", nameDisplay)}
      />
    </PreferenceRow>
  </>
);
