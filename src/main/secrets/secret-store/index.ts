export {
  createSecretStore,
  type ExclusiveSection,
  PROBE,
  type SecretStore,
  type SecretStoreOptions,
  type SecretStoreStatus,
  type StoreState,
} from "./create-secret-store";
export { SecretStoreContentionError, SecretStoreLockedError, SecretStoreUnreachableError } from "./errors";
