import {
  Banner,
  Button,
  CancelButton,
  DialogLine,
  dropKeptText,
  EmptyState,
  FormDialog,
  invalidate,
  ListStates,
  Segmented,
  ShownPart,
  TextArea,
  useKeptText,
  useLoaded,
  useWrites,
} from "@core";
import { MessageSquare, PackageX, RotateCw } from "lucide-react";
import { useState } from "react";
import { KNOWN_APPS } from "../registry/refresh-enabled-apps";
import { useSentState } from "../use-sent-state";
import {
  type AppSubmission,
  approveSubmission,
  rejectSubmission,
  SUBMISSION_FILTERS,
  SUBMISSIONS,
  type SubmissionFilter,
} from "./app-submissions";
import { SubmissionCard } from "./submission-card";
import { SubmitAppForm } from "./submit-app-form";
import "./submissions.css";

/** A manifest that another page has sent along. */
const readForkSeed = (state: unknown): string | null =>
  typeof state === "object" && state !== null && "forkSeed" in state && typeof state.forkSeed === "string"
    ? state.forkSeed
    : null;

/** Apps that wait to be let into the catalogue, and those that were decided on. */
export function SubmissionsList() {
  const seed = useSentState(readForkSeed) ?? "";
  const [filter, setFilter] = useState<SubmissionFilter>("submitted");
  const [openId, setOpenId] = useState<string | null>(null);
  const [rejecting, setRejecting] = useState<AppSubmission | null>(null);
  const loaded = useLoaded(filter, SUBMISSIONS, { failure: "Failed to load submissions" });
  const { error, running, write } = useWrites();
  const { submissions = [], counts = {} } = loaded.value ?? {};
  const reload = () => {
    setOpenId(null);
    invalidate(SUBMISSIONS);
    invalidate(KNOWN_APPS);
  };
  const choose = (next: SubmissionFilter) => {
    setFilter(next);
    setOpenId(null);
  };
  return (
    <>
      <SubmitAppForm key={seed} seed={seed} onSubmitted={reload} />
      <div className="submission-filters acts">
        <Segmented
          label="Status"
          quiet
          options={SUBMISSION_FILTERS.map((value) => ({
            value,
            label: value.charAt(0).toUpperCase() + value.slice(1),
            count: (value !== "all" && counts[value]) || undefined,
          }))}
          value={filter}
          onChange={choose}
        />
        <span className="grow" />
        <Button small kind="quiet" icon={RotateCw} busy={loaded.loading} onClick={() => void loaded.reload()}>
          Refresh
        </Button>
      </div>
      {error && <Banner tone="danger">{error}</Banner>}
      <ListStates
        loaded={loaded}
        isEmpty={submissions.length === 0}
        empty={<EmptyState>{filter === "all" ? "No submissions." : `No ${filter} submissions.`}</EmptyState>}
      >
        <ul aria-label="Submissions">
          <ShownPart of={submissions} inList>
            {(submission) => (
              <SubmissionCard
                key={submission.id}
                submission={submission}
                isOpen={submission.id === openId}
                isBusy={running(submission.id)}
                onToggle={() => setOpenId(submission.id === openId ? null : submission.id)}
                onApprove={() => void write(submission.id, () => approveSubmission(submission), reload)}
                onReject={() => setRejecting(submission)}
              />
            )}
          </ShownPart>
        </ul>
      </ListStates>
      {rejecting && <RejectDialog submission={rejecting} onDone={reload} onClose={() => setRejecting(null)} />}
    </>
  );
}

interface RejectDialogProps {
  submission: AppSubmission;
  onDone: () => void;
  onClose: () => void;
}

function RejectDialog({ submission, onDone, onClose }: RejectDialogProps) {
  const keptAs = `reject-app:${submission.id}`;
  const [reason, setReason] = useKeptText(keptAs);
  return (
    <FormDialog
      icon={PackageX}
      title={`Reject “${submission.name}”?`}
      submitLabel="Reject"
      busyLabel="Rejecting…"
      acts={<CancelButton />}
      failure="Reject failed"
      send={() => rejectSubmission(submission, reason)}
      onDone={onDone}
      onClose={() => {
        dropKeptText(keptAs);
        onClose();
      }}
    >
      <DialogLine icon={MessageSquare}>
        <TextArea
          rows={3}
          data-autofocus=""
          aria-label="Reason"
          placeholder="Reason (optional, shown to the publisher)"
          value={reason}
          onChange={(event) => setReason(event.target.value)}
        />
      </DialogLine>
    </FormDialog>
  );
}
