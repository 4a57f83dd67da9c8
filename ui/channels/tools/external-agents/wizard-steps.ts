/*
 * Defines the steps of the invitation wizard, the values it collects and the rules for moving on.
 * Both transports use the same step ids under different labels, so `isStepReady` can judge a step
 * by its id alone. It leaves the difference between the kinds to `invitationFaults`, which runs
 * only the checks that fit the chosen transport.
 */
import {
  validateAgentName,
  validateEndpointUrl,
  validateProvider,
  validateRoutineKey,
  validateRoutineUrl,
} from "./agent-rules";
import type { Transport } from "./external-agent";

export type WizardStepId = "type" | "details" | "endpoint" | "consent" | "create" | "done";

export interface WizardStep {
  id: WizardStepId;
  label: string;
}

export const TYPE_WIZARD_STEP: WizardStep = { id: "type", label: "Type" };

export const WEBHOOK_WIZARD_STEPS: readonly WizardStep[] = [
  { id: "details", label: "Details" },
  { id: "endpoint", label: "Endpoint" },
  { id: "consent", label: "Access" },
  { id: "create", label: "Create & test" },
  { id: "done", label: "Done" },
];

export const GROK_WIZARD_STEPS: readonly WizardStep[] = [
  { id: "details", label: "Name" },
  { id: "endpoint", label: "Routine" },
  { id: "consent", label: "Access" },
  { id: "create", label: "Create & pre-flight" },
  { id: "done", label: "Connect" },
];

/** Who may choose between the kinds does that first. */
export const wizardSteps = (transport: Transport, mayChoose: boolean): readonly WizardStep[] => [
  ...(mayChoose ? [TYPE_WIZARD_STEP] : []),
  ...(transport === "grok_routine" ? GROK_WIZARD_STEPS : WEBHOOK_WIZARD_STEPS),
];

/** What was typed. One address serves both kinds, and each has its own rule for it. */
export interface Invitation {
  transport: Transport;
  name: string;
  provider: string;
  description: string;
  endpointUrl: string;
  routineKey: string;
}

export const EMPTY_INVITATION: Invitation = {
  transport: "signed_webhook",
  name: "",
  provider: "",
  description: "",
  endpointUrl: "",
  routineKey: "",
};

export type CheckedField = "name" | "provider" | "endpointUrl" | "routineKey";

/**
 * A field that the transport does not use has no entry, which counts as having no fault. A
 * `grok_routine` invitation with an empty provider therefore still passes "details" if its name is
 * valid.
 */
export function invitationFaults(invitation: Invitation): { [Name in CheckedField]?: string } {
  const { transport, name, provider, endpointUrl, routineKey } = invitation;
  return transport === "grok_routine"
    ? {
        name: validateAgentName(name),
        endpointUrl: validateRoutineUrl(endpointUrl),
        routineKey: validateRoutineKey(routineKey),
      }
    : {
        name: validateAgentName(name),
        provider: validateProvider(provider),
        endpointUrl: validateEndpointUrl(endpointUrl),
      };
}

/** Whether a step holds all that the next one needs. */
export function isStepReady(step: WizardStepId, invitation: Invitation, consent: boolean): boolean {
  const faults = invitationFaults(invitation);
  if (step === "details") return !faults.name && !faults.provider;
  // For a webhook `routineKey` is absent from the faults, so the URL alone decides.
  if (step === "endpoint") return !faults.endpointUrl && !faults.routineKey;
  // Consent holds back only its own step; "type", "create" and "done" are always ready.
  return step !== "consent" || consent;
}
