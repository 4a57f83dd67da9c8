/*
 * Checks which advice the connect dialog gives when the host cannot keep a token. Both cases let
 * the same save fail, and differ only in the state that the host reports for the admin token.
 */
import { render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { it } from "vitest";
import { installFakeHost } from "../../core/session/testing/fake-host";
import { HESTOMAR } from "../registry/built-in-apps";
import { ConnectAppDialog } from "./connect-app-dialog";

it.each([
  ["ready", "Restart the application; if that does not help, delete app-secrets.v1.json in its data folder."],
  ["unreachable", "This device has no usable keychain, so the token cannot be saved."],
] as const)("says what helps where the token can't be kept: %s", async (state, words) => {
  installFakeHost({
    // The refusal is worded alike in both cases, so the differing advice can only come from
    // `adminTokenStatus` below.
    appSecretSet: async () => ({ ok: false, error: "secret store unavailable" }),
    adminTokenStatus: async () => ({ state, migration: "done", migrationReason: null, present: false }),
  });
  render(<ConnectAppDialog app={HESTOMAR} url="https://tools.example/mcp" onClose={() => {}} />);
  await userEvent.type(screen.getByLabelText("Token"), "secret");
  await userEvent.click(screen.getByRole("button", { name: "Connect" }));
  // Found as a part of the text, since other words may stand around the advice.
  await screen.findByText(words, { exact: false });
});
