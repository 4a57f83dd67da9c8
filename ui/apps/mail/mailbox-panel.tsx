/*
 * Shows the codes and letters of all addresses to those whom the mailbox service gives the address
 * list, and one's own mailbox to the rest. ADDRESSES decides: null leads to the own view, anything
 * else to the tabs, where ListStates is given the state of the list. The chosen address and folder
 * live in the panel and pass down to both the head and the letters, so the two speak of the same
 * mailbox.
 */
import {
  askText,
  Button,
  EmptyState,
  failureText,
  invalidate,
  isUserAdmin,
  ListStates,
  Segmented,
  Select,
  showNotice,
  Table,
  useCopied,
  useLoaded,
} from "@core";
import { Copy, CopyCheck, Plus } from "lucide-react";
import { useState } from "react";
import type { AppPanelProps } from "../tools/app-panel";
import { AllMailboxes } from "./all-mailboxes";
import { MailFolderView } from "./mail-folder-view";
import { ADDRESSES, addAddress, CODES, type Folder, type SignInCode } from "./mail-rest";
import { MailScreen } from "./mail-screen";
import { MailHead, useOwnMail } from "./own-mail";

/** All mailboxes of the team, for administrators; everybody else finds their own. */
export function MailboxPanel(props: AppPanelProps) {
  // Called even when the address list is there: hooks must run in the same order on each render,
  // so it cannot move into the branch below.
  const own = useOwnMail();
  const loaded = useLoaded("all", ADDRESSES);
  const [page, setPage] = useState<"codes" | "letters">("codes");
  const [chosen, setChosen] = useState("");
  const [folder, setFolder] = useState<Folder>("in");
  const addresses = loaded.value;
  // Undefined is not null: while the list still loads, the page with the tabs stands already.
  if (addresses === null) {
    const head = (
      <>
        {own.head}
        {isUserAdmin() && <AllMailboxes />}
      </>
    );
    return <MailScreen {...props} title="Mailbox" head={head} body={own.body} />;
  }

  // A choice counts only while the list has it. Right after adding, the new address may not be in
  // the list yet, so the first one shows until the reload brings it.
  const address = addresses?.includes(chosen) ? chosen : (addresses?.[0] ?? "");
  const add = async () => {
    const name = await askText({
      title: "New address",
      message: "What stands before the @. Letters, digits, dots and hyphens.",
      confirmLabel: "Add",
      maxLength: 64,
    });
    if (!name?.trim()) return;
    try {
      // The choice must be a whole address to match the list, and the typed name is only the part
      // before the @, so it is taken from the answer.
      setChosen(String((await addAddress(name.trim()))["address"] ?? ""));
      setPage("letters");
      invalidate(ADDRESSES);
    } catch (error) {
      void showNotice({ title: "The address was not added", message: failureText(error) });
    }
  };
  return (
    <MailScreen
      {...props}
      title="Mailbox"
      head={
        <>
          <Segmented
            label="Mailbox"
            quiet
            options={[
              { value: "codes", label: "Codes" },
              { value: "letters", label: "Letters" },
            ]}
            value={page}
            onChange={setPage}
          />
          <Button small kind="quiet" icon={Plus} onClick={() => void add()}>
            New address
          </Button>
        </>
      }
      body={
        <ListStates
          loaded={loaded}
          isEmpty={addresses?.length === 0}
          empty={<EmptyState title="No addresses yet">Add one, and its letters arrive here.</EmptyState>}
        >
          {page === "codes" ? (
            <Codes />
          ) : (
            <>
              <div className="mail-bar acts">
                <Select
                  fit
                  aria-label="Address"
                  options={(addresses ?? []).map((one) => ({ value: one, label: one }))}
                  value={address}
                  onChange={setChosen}
                />
                <MailHead address={address} folder={folder} onFolder={setFolder} />
              </div>
              <MailFolderView key={`${address} ${folder}`} address={address} folder={folder} />
            </>
          )}
        </ListStates>
      }
    />
  );
}

/**
 * CODES lets each pair of address and code through once, which is why the pair can serve as the
 * key of a row.
 */
function Codes() {
  const codes = useLoaded("all", CODES);
  return (
    <div className="scroll grow">
      <Table
        label="Codes"
        columns={[
          { title: "Address", kind: "name", cell: ({ address }) => <span className="cut">{address}</span> },
          { title: "Code", kind: "number", cell: (code) => <Code {...code} /> },
        ]}
        rows={codes.value ?? []}
        keyOf={({ code, address }) => `${address} ${code}`}
        loaded={codes}
        empty={
          <EmptyState title="No codes yet">Codes of sign-ins arrive here, whichever mailbox they went to.</EmptyState>
        }
      />
    </div>
  );
}

/**
 * A component of its own, so that each row keeps its own copied mark; a hook in the table would be
 * shared by all rows.
 */
function Code({ code, address }: SignInCode) {
  const { copied, copy } = useCopied<string>();
  return (
    <Button
      small
      kind="quiet"
      icon={copied ? CopyCheck : Copy}
      aria-label={`Copy the code of ${address}`}
      onClick={() => copy("code", code)}
    >
      <span className="mono">{code}</span>
    </Button>
  );
}
