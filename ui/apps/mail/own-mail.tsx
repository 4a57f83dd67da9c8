/*
 * Supplies the two halves of a mailbox view: a head with the folder switch and the way to write,
 * and a body with the letters. useOwnMail holds the folder and hands it to both, so the switch in
 * the head changes the letters below.
 */
import { Button, EmptyState, getGateUser, Segmented } from "@core";
import { ownTeamAddress } from "@shared/team-address";
import { PencilLine } from "lucide-react";
import { useState } from "react";
import { ComposeMail } from "./compose-mail";
import { MailFolderView } from "./mail-folder-view";
import type { Folder } from "./mail-rest";

const FOLDERS = [
  { value: "in", label: "Inbox" },
  { value: "sent", label: "Sent" },
] as const;

/** The folders of a mailbox, for a head, and the way to write from it. */
export function MailHead(props: { address: string; folder: Folder; onFolder: (folder: Folder) => void }) {
  const { address, folder, onFolder } = props;
  // ComposeMail is mounted only while this is true, so state kept inside it starts afresh each
  // time.
  const [isWriting, setWriting] = useState(false);
  return (
    <>
      <Segmented label="Folder" quiet options={FOLDERS} value={folder} onChange={onFolder} />
      <Button small icon={PencilLine} onClick={() => setWriting(true)}>
        Write
      </Button>
      {isWriting && <ComposeMail from={address} onClose={() => setWriting(false)} />}
    </>
  );
}

/** The mailbox of whoever is signed in. */
export function useOwnMail() {
  const [folder, setFolder] = useState<Folder>("in");
  const address = ownTeamAddress(getGateUser());
  // Without an address there is no head, and the body says why.
  return {
    head: address && <MailHead address={address} folder={folder} onFolder={setFolder} />,
    body: address ? (
      <MailFolderView key={folder} address={address} folder={folder} />
    ) : (
      <EmptyState title="You have no mailbox">Your e-mail address gives none.</EmptyState>
    ),
  };
}
