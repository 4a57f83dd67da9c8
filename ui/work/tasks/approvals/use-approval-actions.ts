import { type Loaded, useWrites } from "@core";

/** Does one thing at a time, and then shows what has become of the task. */
export function useApprovalActions(loaded: Pick<Loaded<unknown>, "reload">) {
  const writes = useWrites("Action failed");
  return {
    error: writes.error,
    dismiss: writes.clearError,
    isBusy: writes.running(),
    /** For a button: its own ring turns, and all others wait. */
    button: (key: string, work: () => Promise<unknown>, onDone?: () => void) => ({
      busy: writes.running(key),
      disabled: writes.running() && !writes.running(key),
      onClick() {
        if (writes.running()) return;
        void writes.write(
          key,
          async () => {
            await work();
            await loaded.reload({ quiet: true });
          },
          onDone,
        );
      },
    }),
  };
}

export type ApprovalActions = ReturnType<typeof useApprovalActions>;
