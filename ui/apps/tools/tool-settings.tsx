/*
 * The pane in which a tool's address and sign-in are changed. Saving first sends the typed
 * credentials to the host, then stores the address locally, and at the end tells the panel either
 * to open the tool anew or just to retry. What the host holds is read only as yes or no, which
 * drives the labels and decides which Forget buttons appear.
 */
import { Button, bridge, Field, FieldNote, Labelled, SidePane, useKeptFocus, useLoaded, useWrites } from "@core";
import type { FormEvent } from "react";
import { orRaise } from "../or-raise";
import { setToolAddress, type ToolName, toolAddress } from "./tool-views";

export interface ToolSettingsProps {
  tool: ToolName;
  onClose: () => void;
  /** The tool has to be opened at another address, or with another secret. */
  onMoved: (secret?: string) => void;
  /** It stays where it is, and has to try the new sign-in. */
  onSaved: () => void;
}

/**
 * Undefined stands for a missing host or a host without the method, and counts as a failure to
 * save.
 */
type Saving = { ok: boolean; error?: string } | undefined;

/** An empty field leaves what is stored as it is. */
async function saveSignIn(tool: ToolName, form: FormData): Promise<void> {
  // Fields that are not drawn for this tool are absent from the form and read as "", the same as
  // fields left empty.
  const textOf = (name: string) => String(form.get(name) ?? "");
  const host = bridge();
  // Starts as a success, so that a form with no credentials typed goes straight on to the address.
  let saved: Saving = { ok: true };
  if (tool === "skarvel" && textOf("token")) saved = await host?.skarvelSetSeed?.(textOf("token"));
  if (tool === "loomcart" && (textOf("id") || textOf("password"))) {
    // The host takes half a login for the wish to forget the stored one.
    if (!textOf("id").trim() || !textOf("password")) throw new Error("Enter both the id and the password.");
    saved = await host?.loomcartSetLogin?.({ id: textOf("id"), password: textOf("password") });
  }
  if (!saved?.ok) throw new Error(saved?.error || "It could not be saved.");
  // The address comes last: if the host refuses the credentials, the old address stays. If only
  // this step fails, the credentials are already stored.
  if (!setToolAddress(tool, textOf("address"))) throw new Error("The address could not be saved.");
}

/** What the host stores, by the name that its button gives it. */
async function whatIsKept(tool: ToolName) {
  const host = bridge();
  // The fallback object covers both the false of another tool and the undefined of a missing host,
  // so both flags end up false.
  const { hasLogin = false, hasSecret = false } = (tool === "loomcart" && (await host?.loomcartLoginStatus?.())) || {};
  const hasToken = tool === "skarvel" && Boolean(await host?.skarvelGetSeed?.());
  return { login: hasLogin, secret: hasSecret, token: hasToken };
}

/** Where a tool is, and how its user signs in to it. What is stored is never shown again. */
export function ToolSettings({ tool, onClose, onMoved, onSaved }: ToolSettingsProps) {
  const loaded = useLoaded(tool, whatIsKept);
  const kept = loaded.value;
  const { error, running, write } = useWrites();
  const acts = useKeptFocus<HTMLDivElement>();
  // Login and token are forgotten by sending empty values. The secret has no call of its own here:
  // it travels with a mount, so an empty one goes out by opening the tool again.
  const forget = (name: "login" | "secret" | "token") =>
    write(
      name,
      async () => {
        if (name === "login") await orRaise(bridge()?.loomcartSetLogin?.({ id: "", password: "" }));
        else if (name === "token") await orRaise(bridge()?.skarvelSetSeed?.(""));
        else onMoved("");
      },
      () => void loaded.reload(),
    );
  const save = (event: FormEvent<HTMLFormElement>) => {
    event.preventDefault();
    // The form is read before anything asynchronous starts, because currentTarget is only set
    // while the event is being handled.
    const form = new FormData(event.currentTarget);
    // An empty field becomes undefined, not "", since "" is what the Forget button passes on.
    const secret = String(form.get("secret") ?? "") || undefined;
    // Taken before the write, which changes what toolAddress returns.
    const before = toolAddress(tool);
    void write(
      "save",
      () => saveSignIn(tool, form),
      () => {
        // A new password at the same address leads to onSaved, while a typed secret or a changed
        // address leads to onMoved, which mounts the tool with that secret.
        if (secret || toolAddress(tool) !== before) onMoved(secret);
        else onSaved();
        onClose();
      },
    );
  };
  return (
    <SidePane mode="split" label="Sign-in" onClose={onClose} head={<h2 className="grow">Sign-in</h2>}>
      <form className="tool-settings scroll" onSubmit={save}>
        <Labelled label="Address">
          <Field
            name="address"
            type="url"
            autoFocus
            pattern="https?://.+"
            title="https://…"
            mono
            defaultValue={toolAddress(tool)}
          />
        </Labelled>
        {tool === "skarvel" && (
          <Labelled label={`Gateway token · ${kept?.token ? "Set" : "Empty"}`}>
            <Field name="token" type="password" autoComplete="off" />
          </Labelled>
        )}
        {tool === "loomcart" && (
          <>
            <Labelled label={`Sign-in secret · ${kept?.secret ? "Set" : "Empty"}`}>
              <Field name="secret" type="password" autoComplete="off" />
            </Labelled>
            <p className="meta">Stored login · {kept?.login ? "ON" : "OFF"}</p>
            <Labelled label="Id">
              <Field name="id" autoComplete="off" />
            </Labelled>
            <Labelled label="Password">
              <Field name="password" type="password" autoComplete="off" />
            </Labelled>
          </>
        )}
        {error && <FieldNote error>{error}</FieldNote>}
        <div ref={acts} className="acts">
          <Button type="submit" busy={running("save")}>
            Save
          </Button>
          {(["login", "secret", "token"] as const).map(
            (name) =>
              kept?.[name] && (
                <Button key={name} kind="quiet" busy={running(name)} onClick={() => void forget(name)}>
                  Forget the {name}
                </Button>
              ),
          )}
        </div>
      </form>
    </SidePane>
  );
}
