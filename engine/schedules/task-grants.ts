import type { Approval } from "../agents/approvals";
import { usedBy } from "../agents/tools";
import { newId } from "../core/ids";
import { type Records, recordsOf } from "../core/records";
import type { Store } from "../core/store";

/** A tool call that the runs of a scheduled task may make without asking. */
export interface TaskGrant {
  id: string;
  tool_name: string;
  target_arg: string;
  target_value: string;
  granted_by: string;
  created_at: string;
  revoked_at: string | null;
}

/** The arguments that say where a call goes, in the order in which the approval card reads them. */
const targetArgs = ["target", "url", "channel", "path"] as const;

/** Where exactly a call goes; null when it does not say. */
export function targetOf(args: Record<string, unknown>): { name: string; value: string } | null {
  for (const name of targetArgs) {
    const value = args[name];
    if (typeof value === "string" && value.trim()) return { name, value };
  }
  return null;
}

/** What people have allowed a scheduled task for good. It holds for one tool and one target. */
export class TaskGrants {
  private readonly all: Records<TaskGrant>;

  constructor(store: Store) {
    this.all = recordsOf(store, "task_grant");
  }

  /** Oldest first, revoked ones too. */
  list(taskId: string): TaskGrant[] {
    return this.all.list(taskId);
  }

  allows(taskId: string, toolName: string, args: Record<string, unknown>): boolean {
    const target = targetOf(args);
    return (
      target !== null &&
      this.list(taskId).some(
        (grant) =>
          !grant.revoked_at &&
          grant.tool_name === usedBy(toolName, args) &&
          grant.target_arg === target.name &&
          grant.target_value === target.value,
      )
    );
  }

  add(taskId: string, { tool_name, tool_args, decided_by, decided_at }: Approval): void {
    const target = targetOf(tool_args);
    if (!target || this.allows(taskId, tool_name, tool_args)) return;
    this.all.put(taskId, {
      ...{
        id: newId("tgr"),
        tool_name: usedBy(tool_name, tool_args),
        target_arg: target.name,
        target_value: target.value,
        revoked_at: null,
      },
      ...{ granted_by: decided_by ?? "Administrator", created_at: decided_at ?? new Date().toISOString() },
    });
  }

  /** Answers false for one that is unknown or revoked already. */
  revoke(taskId: string, id: string): boolean {
    const grant = this.all.get(id, taskId);
    if (!grant || grant.revoked_at) return false;
    this.all.put(taskId, { ...grant, revoked_at: new Date().toISOString() });
    return true;
  }

  clear(taskId: string): void {
    this.all.clear(taskId);
  }

  revokeAll(taskId: string): void {
    for (const { id } of this.list(taskId)) this.revoke(taskId, id);
  }
}
