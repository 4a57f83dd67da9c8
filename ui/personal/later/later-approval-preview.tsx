/*
 * Looks up the current state of a saved approval and shows it as a card that can be acted on, with
 * the saved preview text as the fallback. The approval id drives an effect, the effect fills one
 * state value, and that value picks between busy sign, card and fallback.
 */
import { adminHeaders, Busy, canActAsAdmin, recordOf, requestJson, type SavedItem, safePath } from "@core";
import { isRecord } from "@shared/is-record";
import { useEffect, useState } from "react";
import { ApprovalContainer, type ApprovalRecord, parseApprovalRecord } from "../../agents";
import { clipText } from "../frame";

function parseAnswer(answer: unknown): ApprovalRecord {
  const { approval } = recordOf(answer);
  if (!isRecord(approval)) throw new Error("No approval");
  // The spread comes first, so visibility is "inline" whatever the answer held.
  return parseApprovalRecord({ ...approval, visibility: "inline" });
}

/** A saved approval as it stands now, to be decided on the spot. */
export function LaterApprovalPreview({ item }: { item: SavedItem }) {
  // Without admin rights the id stays undefined, so no request is sent and the fallback shows.
  const id = canActAsAdmin() ? item.ref.approvalId : undefined;
  const [found, setFound] = useState<ApprovalRecord | "loading" | "none">(id ? "loading" : "none");

  useEffect(() => {
    if (!id) return setFound("none");
    const leave = new AbortController();
    setFound("loading");
    requestJson(safePath`/api/admin/approvals/${id}`, {
      headers: adminHeaders(),
      signal: leave.signal,
      parse: parseAnswer,
    }).then(
      (record) => leave.signal.aborted || setFound(record),
      () => leave.signal.aborted || setFound("none"),
    );
    // A new id or an unmount aborts the old request; the aborted checks above keep its late result
    // out of the state.
    return () => leave.abort();
  }, [id]);

  if (found === "loading") {
    return (
      <p className="words">
        <Busy label="Loading approval" />
      </p>
    );
  }
  if (found !== "none") return <ApprovalContainer record={found} notify={false} />;
  return (
    <div className="words">
      {item.preview && <p className="said-by-others">{clipText(item.preview, 400)}</p>}
      <p className="meta">The full approval card is available to workspace admins.</p>
    </div>
  );
}
