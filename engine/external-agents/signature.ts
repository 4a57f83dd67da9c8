/*
 * Signs outgoing request bodies with a shared secret and checks incoming ones by computing the
 * same HMAC again. The timestamp is part of the signed text, so it can't be altered without
 * breaking the signature.
 */
import { createHmac } from "node:crypto";
import { sameText } from "../core/passwords";

/** Older requests may be somebody's recording. Clocks differ by less. */
const freshSeconds = 300;

/**
 * Node hands over incoming header names in lower case, so these must stay so.
 */
const timestampHeader = "x-webhook-timestamp";
const signatureHeader = "x-webhook-signature";

const signatureOf = (secret: string, timestamp: string, body: string): string =>
  `sha256=${createHmac("sha256", secret).update(`${timestamp}.${body}`).digest("hex")}`;

export function signedHeaders(secret: string, body: string): Record<string, string> {
  const timestamp = String(Math.floor(Date.now() / 1000));
  return { "X-Webhook-Timestamp": timestamp, "X-Webhook-Signature": signatureOf(secret, timestamp, body) };
}

/** Whether a request was signed with the secret, and lately. */
export function checkSigned(
  secret: string,
  headers: Record<string, string | string[] | undefined>,
  body: string,
): "signed" | "stale" | "unsigned" {
  const timestamp = String(headers[timestampHeader] ?? "");
  // Compared before the age, so only a caller with the right secret hears that a request is stale.
  if (!sameText(signatureOf(secret, timestamp, body), String(headers[signatureHeader] ?? ""))) return "unsigned";
  const age = Math.abs(Date.now() / 1000 - Number(timestamp));
  // Counts both ways: at second 1000, stamps from 700 to 1300 pass and 699 is stale. The digits
  // test turns away forms that Number would accept, such as "1e3".
  return /^\d+$/.test(timestamp) && age <= freshSeconds ? "signed" : "stale";
}
