/*
 * Walks the user through inviting an external agent, one step at a time within one form.
 * `useInvitation` holds the data and runs creation and test, while the component itself keeps only
 * the wanted step. `wizardSteps` gives the steps for the transport and the user's rights, and
 * `STEP_SCREENS` the screen of each. A parent that wants to close asks through `ref` first. Once
 * the agent is created there is no way back, only on to the last step with its credential.
 */
import { Button, isUserAdmin, keepComposedEnter, mergeClassNames } from "@core";
import { type FormEvent, type ReactNode, type Ref, useEffect, useImperativeHandle, useRef, useState } from "react";
import { CreateStep } from "./create-step";
import { DoneStep } from "./done-step";
import { ConsentStep, DetailsStep, EndpointStep, type StepProps, TypeStep } from "./invitation-steps";
import { type InvitationState, useInvitation } from "./use-invitation";
import { isStepReady, type WizardStep, type WizardStepId, wizardSteps } from "./wizard-steps";
import "./external-agents.css";

export interface InviteExternalAgentWizardProps {
  channelSlug: string;
  /** Called once, as soon as the agent is there. */
  onCreated: () => void;
  /** Else that of the user. */
  canInviteGrok?: boolean;
  /** Asked before the wizard goes: its agent's credential is shown here and nowhere else. */
  ref?: Ref<MayLeave>;
}

/** `isMeant` is false for a press that only happened to end the wizard. */
export type MayLeave = (isMeant: boolean) => boolean;

/**
 * A complete `Record`, so a new step id without a screen does not compile.
 */
const STEP_SCREENS: Record<WizardStepId, (props: StepProps) => ReactNode> = {
  type: TypeStep,
  details: DetailsStep,
  endpoint: EndpointStep,
  consent: ConsentStep,
  create: CreateStep,
  done: DoneStep,
};

/** Leads an agent that runs outside into a channel. */
export function InviteExternalAgentWizard(props: InviteExternalAgentWizardProps) {
  const { channelSlug, onCreated, canInviteGrok = isUserAdmin(), ref } = props;
  const state = useInvitation(channelSlug, onCreated);
  const { transport } = state.invitation;
  const steps = wizardSteps(transport, canInviteGrok);
  const [wanted, setStep] = useState<WizardStepId>(canInviteGrok ? "type" : "details");
  // The list depends on transport and rights, so the wanted step may be missing from it.
  // `findIndex` then gives -1, which `Math.max` lifts to 0, the first step.
  const at = Math.max(
    0,
    steps.findIndex(({ id }) => id === wanted),
  );
  const step = steps[at]?.id ?? "details";
  // A move beyond either end keeps the current step: at index 0, `goBy(-1)` reads `steps[-1]`,
  // which is undefined.
  const goBy = (count: number) => setStep(steps[at + count]?.id ?? step);

  // Has no dependency list, so the handle is renewed with each render and answers from the current
  // `step`, `created` and `busy`.
  useImperativeHandle(ref, () => (isMeant) => {
    // The credential is on view here, so a deliberate press may end the wizard and an accidental
    // one may not.
    if (step === "done") return isMeant;
    // Whoever has seen the test's result may take it for the end.
    if (state.created) setStep("done");
    // Refuses while a request runs as well, since its answer may bring a credential. With an agent
    // created, the first attempt leads to the last step, and a second, meant one gets through.
    return !state.created && !state.busy;
  });

  const body = useRef<HTMLDivElement>(null);
  // Starts with the first step, so the effect returns on mounting and the wizard takes no focus
  // until the step really changes.
  const shown = useRef(step);
  useEffect(() => {
    if (shown.current === step) return;
    shown.current = step;
    // The pressed button may have gone with its step; the keyboard goes on from the start of the
    // new one, without a jump of the page.
    body.current?.focus({ preventScroll: true });
  }, [step]);

  /** By Enter in a field, too. */
  const submit = (event: FormEvent) => {
    event.preventDefault();
    // Enter cannot pass over the creating step, which is left by its own button once the agent
    // exists. On the others the form moves on only when the step is ready, just as "Next" does.
    if (step !== "create" && isStepReady(step, state.invitation, state.consent)) goBy(1);
  };

  const Screen = STEP_SCREENS[step];
  return (
    <form
      noValidate
      aria-label={transport === "grok_routine" ? "Invite Grok Bot" : "Invite external agent"}
      className="invite"
      onSubmit={submit}
      onKeyDown={keepComposedEnter}
    >
      <StepLine steps={steps} current={step} />
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: each step begins here for the keyboard, and it scrolls */}
      <div ref={body} tabIndex={0} className={mergeClassNames("invite-body scroll", step === "done" && "last")}>
        <Screen state={state} channelSlug={channelSlug} />
      </div>
      {step !== "done" && <StepButtons state={state} step={step} isFirst={at === 0} goBy={goBy} />}
    </form>
  );
}

/**
 * Numbers come from the place in the given list, so "Details" is 1 when there is no choice of type
 * before it.
 */
const StepLine = ({ steps, current }: { steps: readonly WizardStep[]; current: WizardStepId }) => (
  <ol aria-label="Steps" className="invite-steps">
    {steps.map(({ id, label }, index) => (
      <li key={id} aria-current={id === current ? "step" : undefined}>
        <i>{index + 1}</i>
        {label}
      </li>
    ))}
  </ol>
);

interface StepButtonsProps {
  state: InvitationState;
  step: WizardStepId;
  isFirst: boolean;
  goBy: (count: number) => void;
}

function StepButtons({ state, step, isFirst, goBy }: StepButtonsProps) {
  // `created` turns the buttons round: "Back" and the creating button go, and testing again and
  // "Next" come, whatever the test has shown. A `createError` of the kind `"unavailable"` takes
  // the creating button away as well and leaves only "Back".
  const { invitation, consent, busy, created, createError, create, test } = state;
  const isGrok = invitation.transport === "grok_routine";
  return (
    <div className="dialog-acts">
      {!isFirst && !created && (
        <Button disabled={busy} onClick={() => goBy(-1)}>
          Back
        </Button>
      )}
      {step !== "create" && (
        <Button kind="primary" type="submit" disabled={!isStepReady(step, invitation, consent)}>
          Next
        </Button>
      )}
      {step === "create" && !created && createError?.kind !== "unavailable" && (
        <Button
          kind="primary"
          busy={busy}
          busyLabel="Creating..."
          // The second press of a double click on "Next" ends here.
          onClick={({ detail }) => detail < 2 && create()}
        >
          {isGrok ? "Create and run pre-flight" : "Create and test"}
        </Button>
      )}
      {step === "create" && created && (
        <>
          <Button busy={busy} busyLabel="Checking..." onClick={test}>
            {isGrok ? "Run pre-flight again" : "Test again"}
          </Button>
          <Button kind="primary" disabled={busy} onClick={() => goBy(1)}>
            Next
          </Button>
        </>
      )}
    </div>
  );
}
