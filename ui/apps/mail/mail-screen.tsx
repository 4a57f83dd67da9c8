/*
 * Puts a mail view behind the token of this device. The shared MAIL_TOKEN state chooses between
 * the caller's body and the token form, and it can change while the screen is open: a request
 * refused as unauthorized sets it to "rejected", which brings up the form. Saving or forgetting a
 * token makes the shared queries stale, so that the token's state and the mail data are read anew.
 */
import {
  Button,
  EmptyState,
  Field,
  FieldNote,
  IconButton,
  invalidate,
  Labelled,
  ListStates,
  ScreenHead,
  useKeptFocus,
  useLoaded,
  useWrites,
} from "@core";
import { KeyRound } from "lucide-react";
import { type FormEvent, type ReactNode, useState } from "react";
import type { AppPanelProps } from "../tools/app-panel";
import { ADDRESSES, CODES, MAIL_TOKEN, MAILS, setMailToken } from "./mail-rest";
import "../tools/app-panel.css";
import "./mail.css";

export interface MailScreenProps extends AppPanelProps {
  title: string;
  /** What stands beside the title, once there is a token. */
  head: ReactNode;
  body: ReactNode;
}

/** Mail needs the token of this device first; who has it sees the letters. */
export function MailScreen({ icon, title, head, body, children }: MailScreenProps) {
  const token = useLoaded("device", MAIL_TOKEN);
  const [isChanging, setChanging] = useState(false);
  const screen = useKeptFocus<HTMLElement>();
  const works = token.value === "set";
  // Undefined means that the state is not known yet, so the form stays away. With "set" it shows
  // only while isChanging; with "missing" or "rejected" it shows regardless, and the key button is
  // gone, as there is no working view to go back to.
  const asks = isChanging || (token.value !== undefined && !works);
  return (
    <main ref={screen} className="screen mail">
      <ScreenHead icon={icon} title={title} fit>
        {works && !asks && head}
        <span className="grow" />
        {children}
        {works && (
          <IconButton
            icon={KeyRound}
            label="Access token"
            aria-pressed={isChanging}
            onClick={() => setChanging(!isChanging)}
          />
        )}
      </ScreenHead>
      <ListStates loaded={token} isEmpty={false} empty={null}>
        {asks ? <TokenForm state={token.value} onSaved={() => setChanging(false)} /> : body}
      </ListStates>
    </main>
  );
}

const TOKEN_TITLES = {
  missing: "The mailbox is not connected on this device",
  set: "Another access token",
  rejected: "The access token was rejected",
};

function TokenForm({ state = "missing", onSaved }: { state?: keyof typeof TOKEN_TITLES; onSaved: () => void }) {
  const { error, running, write } = useWrites();
  // The name tells the two writes apart, so that running() can mark the right button as busy.
  const set = (name: string, token: string | null) =>
    write(
      name,
      () => setMailToken(token),
      () => {
        // What was loaded under the former token may not hold under the new one. MAIL_TOKEN is
        // among them since reading it again is what turns "rejected" back into "set".
        invalidate(MAIL_TOKEN);
        invalidate(ADDRESSES);
        invalidate(CODES);
        invalidate(MAILS);
        onSaved();
      },
    );
  const save = (event: FormEvent<HTMLFormElement>) => {
    // Otherwise the browser would submit the form itself and load the page anew.
    event.preventDefault();
    void set("save", String(new FormData(event.currentTarget).get("token") ?? ""));
  };
  return (
    <form onSubmit={save}>
      <EmptyState
        icon={KeyRound}
        title={TOKEN_TITLES[state]}
        action={
          <div className="panel-form">
            <Labelled label="Access token">
              <Field name="token" type="password" autoComplete="off" autoFocus />
            </Labelled>
            {error && <FieldNote error>{error}</FieldNote>}
            <div className="acts">
              <Button type="submit" kind="primary" busy={running("save")}>
                Save
              </Button>
              {state !== "missing" && (
                <Button kind="quiet" busy={running("forget")} onClick={() => void set("forget", null)}>
                  Forget the token
                </Button>
              )}
            </div>
          </div>
        }
      >
        Whoever runs the team's mail has the token. It stays on this device and is never shown again.
      </EmptyState>
    </form>
  );
}
