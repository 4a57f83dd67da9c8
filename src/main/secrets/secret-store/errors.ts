/**
 * Each class fixes its own `code`, so a caller can tell the failures apart without comparing
 * messages.
 */
export class SecretStoreLockedError extends Error {
  readonly code = "SECRET_STORE_LOCKED";
  constructor() {
    super("secret store is locked: blob exists but cannot be decrypted (OS key rotated or file corrupt)");
  }
}

export class SecretStoreUnreachableError extends Error {
  readonly code = "SECRET_STORE_UNREACHABLE";
  constructor() {
    super("secret store unreachable: OS encryption is not available on this machine");
  }
}

/**
 * Raised when the wait for the lock runs out, and also when a commit keeps losing it.
 */
export class SecretStoreContentionError extends Error {
  readonly code = "SECRET_STORE_CONTENTION";
  constructor(lockPath: string) {
    super(`secret store lock contention: could not acquire ${lockPath}`);
  }
}
