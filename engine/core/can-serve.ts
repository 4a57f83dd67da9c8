import { createPrivateKey, X509Certificate } from "node:crypto";

/** A damaged certificate is replaced, and one of a time when they held for some years only, if that doesn't include today. */
export function canServe({ key, cert }: { key: string; cert: string }): boolean {
  try {
    const certificate = new X509Certificate(cert);
    const isTimely = Date.parse(certificate.validFrom) <= Date.now() && Date.now() < Date.parse(certificate.validTo);
    return isTimely && certificate.checkPrivateKey(createPrivateKey(key));
  } catch {
    return false;
  }
}
