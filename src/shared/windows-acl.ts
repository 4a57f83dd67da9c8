/** Runs a system tool to its end and gives its standard output; raises when the tool fails. */
export type AclToolRunner = (tool: string, args: string[]) => string;

export interface WindowsAcl {
  /** On Windows, leaves the current user as the only one who may open the file or folder; false elsewhere. */
  restrictPath(target: string, options?: { directory?: boolean }): boolean;
  getCurrentUserSid(): string;
}

export const ACL_TOOL_OPTIONS = { windowsHide: true, encoding: "utf8", timeout: 10_000 } as const;

class WindowsAclError extends Error {
  constructor(
    message: string,
    readonly code: "WINDOWS_ACL_FAILED" | "WINDOWS_ACL_IDENTITY_UNAVAILABLE",
  ) {
    super(message);
    this.name = "WindowsAclError";
  }
}

/** The output of a tool's finished run, or the error that names the tool and nothing that it was given or wrote. */
export function aclToolOutput(
  tool: string,
  run: { error?: Error; status: number | null; stdout: string | Uint8Array | null },
): string {
  if (run.error || run.status !== 0)
    throw new WindowsAclError(`Windows ACL command failed: ${tool}`, "WINDOWS_ACL_FAILED");
  return String(run.stdout ?? "");
}

const SID = /\bS-\d(?:-\d+){2,}\b/i;

export function createWindowsAcl({
  platform = process.platform,
  run,
}: {
  platform?: string;
  run: AclToolRunner;
}): WindowsAcl {
  let sid = "";

  function getCurrentUserSid(): string {
    sid ||= SID.exec(run("whoami", ["/user", "/fo", "csv", "/nh"]))?.[0] ?? "";
    if (!sid)
      throw new WindowsAclError(
        "Windows ACL setup could not resolve the current user SID",
        "WINDOWS_ACL_IDENTITY_UNAVAILABLE",
      );
    return sid;
  }

  function restrictPath(target: string, { directory = false }: { directory?: boolean } = {}): boolean {
    if (platform !== "win32") return false;
    // By SID, since account names are localised. A folder's grant is inherited by what is created inside it later.
    const grant = `*${getCurrentUserSid()}:${directory ? "(OI)(CI)F" : "F"}`;
    run("icacls", [target, "/inheritance:r", "/grant:r", grant]);
    return true;
  }

  return { restrictPath, getCurrentUserSid };
}
