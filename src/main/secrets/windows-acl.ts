/*
 * Supplies the shared Windows permission helper with a runner that starts tools through the egress
 * module. Callers may pass their own runner instead, and `restrictPath` is the ready-made
 * instance.
 */
import {
  ACL_TOOL_OPTIONS,
  type AclToolRunner,
  aclToolOutput,
  createWindowsAcl as createAcl,
  type WindowsAcl,
} from "../../shared/windows-acl";
import { spawnSyncSanitized } from "../egress/egress";

function runTool(tool: string, args: string[]): string {
  return aclToolOutput(tool, spawnSyncSanitized(tool, args, ACL_TOOL_OPTIONS));
}

export function createWindowsAcl({ platform, run = runTool }: { platform?: string; run?: AclToolRunner } = {}) {
  return createAcl({ platform, run });
}

export const restrictPath: WindowsAcl["restrictPath"] = createWindowsAcl().restrictPath;
