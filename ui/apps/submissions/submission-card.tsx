import { Button, CodeText, FieldNote, Icon, LOCAL_DATE_TIME, StateLabel, type Tone, timeText, useLoaded } from "@core";
import { BadgeCheck, ChevronDown, ChevronRight, Shield } from "lucide-react";
import { type AppSubmission, fetchSubmission } from "./app-submissions";
import type { Trust } from "./publisher-badge";

const STATUS_TONES: { [status: string]: Tone } = { submitted: "attention", approved: "ok", rejected: "danger" };
const TRUST_TONES: { [Level in Trust["tone"]]: Tone } = {
  verified: "ok",
  attested: "working",
  warning: "attention",
  danger: "danger",
};

const TrustLabel = ({ trust }: { trust: Trust }) => (
  <StateLabel
    tone={TRUST_TONES[trust.tone]}
    icon={trust.tone === "verified" ? BadgeCheck : Shield}
    title={trust.detail}
  >
    {trust.label}
  </StateLabel>
);

export interface SubmissionCardProps {
  submission: AppSubmission;
  isOpen: boolean;
  isBusy: boolean;
  onToggle: () => void;
  onApprove: () => void;
  onReject: () => void;
}

export function SubmissionCard(props: SubmissionCardProps) {
  const { submission, isOpen, isBusy, onToggle, onApprove, onReject } = props;
  const { appId, name, version, status, publisherId, submittedBy, createdAt, rejectionReason, trust } = submission;
  const when = timeText(LOCAL_DATE_TIME, createdAt, createdAt);
  return (
    <li className="submission">
      <div className="submission-head">
        <button type="button" className="item act" aria-expanded={isOpen} onClick={onToggle}>
          <span className="mark">
            <Icon icon={isOpen ? ChevronDown : ChevronRight} />
          </span>
          <span className="item-body">
            <span className="item-line">
              <span className="strong">{name}</span>
              <span className="meta">v{version}</span>
              <StateLabel tone={STATUS_TONES[status]}>{status}</StateLabel>
              <TrustLabel trust={trust} />
            </span>
            <span className="meta mono">{appId}</span>
            <span className="meta">
              by {publisherId || "—"} · submitted by {submittedBy} · {when}
            </span>
            {status === "rejected" && rejectionReason && <span className="meta">Reason: {rejectionReason}</span>}
          </span>
        </button>
        {status === "submitted" && (
          <span className="acts">
            <Button small busy={isBusy} aria-label={`Approve ${name}`} onClick={onApprove}>
              Approve
            </Button>
            <Button small kind="danger" disabled={isBusy} aria-label={`Reject ${name}`} onClick={onReject}>
              Reject
            </Button>
          </span>
        )}
      </div>
      {isOpen && <SubmissionDetail id={submission.id} />}
    </li>
  );
}

function SubmissionDetail({ id }: { id: string }) {
  const { value, error } = useLoaded(id, fetchSubmission, { failure: "Failed to load manifest" });
  if (!value) {
    return (
      <div className="submission-detail">
        {error ? <FieldNote error>{error}</FieldNote> : <StateLabel busy>Loading manifest…</StateLabel>}
      </div>
    );
  }
  const { trust, warnings, manifest } = value;
  return (
    <div className="submission-detail">
      <p>
        Live publisher trust: <TrustLabel trust={trust} />
      </p>
      <p className="meta">{trust.detail}</p>
      <p className="meta">{trust.facts}</p>
      {warnings.length > 0 && <p className="tone-attention">{warnings.join(" · ")}</p>}
      <pre className="mono scroll">
        <CodeText text={manifest} />
      </pre>
    </div>
  );
}
