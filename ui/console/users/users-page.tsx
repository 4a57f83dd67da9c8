/*
 * Shows the accounts in a searchable table and opens the dialogs that change them. One `dialog`
 * state decides whether the create, edit or agents dialog is open, while a deletion is asked for
 * through `askConfirm`. Status changes go through `write` under the user's id, and `running` with
 * the same id locks the other buttons of that row meanwhile. Each successful change ends in
 * `reload`, which invalidates the loaded users.
 */
import {
  ADMIN_AGENTS,
  Avatar,
  askConfirm,
  Banner,
  Button,
  dateFormat,
  EmptyState,
  FilterBar,
  Icon,
  IconButton,
  invalidate,
  mergeClassNames,
  Table,
  type TableColumn,
  timeText,
  useLoaded,
  useSettled,
  useWrites,
} from "@core";
import { PencilLine, Plus, ShieldCheck, Trash2, User, Users } from "lucide-react";
import { useState } from "react";
import { ConsoleScreen } from "../layout/console-screen";
import { ADMIN_USERS, type AdminUser, deleteUser, flipStatus } from "./admin-users";
import { UserAgentsDialog } from "./user-agents-dialog";
import { UserDialog } from "./user-dialog";
import "./users.css";

/**
 * Day first, as in 16/04/2026.
 */
const day = dateFormat("vi-VN", { day: "2-digit", month: "2-digit", year: "numeric" });

/**
 * An account without a login time shows a dash.
 */
const lastLogin = ({ last_login_at }: AdminUser): string => timeText(day, last_login_at, "—");

/**
 * Only edit and agents carry a user, so `"user" in dialog` is enough to tell whether there is one.
 */
type OpenDialog = { kind: "create" } | { kind: "edit" | "agents"; user: AdminUser };

/** The accounts of the workspace: who they are, what they may do and which agents they may use. */
export function UsersPage() {
  const [search, setSearch] = useState("");
  // The list follows the settled text, not each keystroke, so typing "a &" asks once.
  const users = useLoaded(useSettled(search), ADMIN_USERS, { owner: "users" });
  // Loaded under a fixed key, so searching for users leaves the agents as they are.
  const agents = useLoaded("all", ADMIN_AGENTS);
  // Only status changes go through `write` here, so the banner speaks of these alone; the dialogs
  // show their own refusals.
  const { error, running, write } = useWrites();
  const [dialog, setDialog] = useState<OpenDialog | null>(null);
  const close = () => setDialog(null);
  const reload = () => invalidate(ADMIN_USERS);

  const askDelete = async (user: AdminUser) => {
    const isDeleted = await askConfirm({
      title: "Confirm Delete",
      message: "Are you sure you want to delete this user? This action cannot be undone.",
      confirmLabel: "Delete",
      variant: "destructive",
      icon: Trash2,
      // Runs while the question is still open. A refusal is shown there and can be tried again.
      act: () => deleteUser(user),
    });
    // Giving up the question changes nothing, so the list is reloaded only after a deletion that
    // worked.
    if (isDeleted) reload();
  };

  const columns: TableColumn<AdminUser>[] = [
    {
      title: "User",
      kind: "name",
      cell: ({ name, email }) => (
        <>
          <span className="cut strong">{name}</span>
          <span className="cut sub">{email}</span>
        </>
      ),
    },
    {
      title: "Role",
      // Every role but `admin` gets the plain user's icon; the text is the role as it came.
      cell: ({ role }) => (
        <span className="cell">
          <Icon
            icon={role === "admin" ? ShieldCheck : User}
            size="sm"
            className={role === "admin" ? "tone-attention" : "tone-working"}
          />
          {role}
        </span>
      ),
    },
    {
      title: "Agents",
      kind: "number",
      // An administrator has no count to show, but the button opens the dialog all the same.
      cell: (user) => (
        <button
          type="button"
          className="cell"
          title="Select agents"
          disabled={running(user.id)}
          onClick={() => setDialog({ kind: "agents", user })}
        >
          {user.role === "admin" ? "All" : user.agent_count}
        </button>
      ),
    },
    {
      title: "Status",
      // Every status but `active` counts as off: it looks like a danger and offers "Enable". A
      // press from the keyboard has a `detail` of 0 and passes the check below.
      cell: (user) => (
        <button
          type="button"
          className={mergeClassNames("cell user-status", user.status !== "active" && "tone-danger")}
          aria-busy={running(user.id) || undefined}
          title={user.status === "active" ? "Disable" : "Enable"}
          // The second press of a double click would undo the first, which has signed the person out by then.
          onClick={({ detail }) => detail < 2 && void write(user.id, () => flipStatus(user), reload)}
        >
          <span className="dot" />
          {user.status}
        </button>
      ),
    },
    { title: "Last Login", kind: "number", cell: lastLogin },
    {
      title: "Actions",
      kind: "number",
      // Both buttons wait while the status of this user is being written.
      cell: (user) => (
        <>
          <IconButton
            icon={PencilLine}
            label="Edit"
            disabled={running(user.id)}
            onClick={() => setDialog({ kind: "edit", user })}
          />
          <IconButton icon={Trash2} label="Delete" disabled={running(user.id)} onClick={() => void askDelete(user)} />
        </>
      ),
    },
  ];

  // The topic is missing until the users are there; an empty list still says "0 users". The table
  // gets `users` besides the rows, so that a failed load is not shown as an empty one.
  return (
    <ConsoleScreen
      icon={Users}
      title="Users"
      topic={users.value && `${users.value.length} users`}
      tools={
        <Button small icon={Plus} onClick={() => setDialog({ kind: "create" })}>
          Create User
        </Button>
      }
    >
      <FilterBar label="Search users" search={search} onSearch={setSearch} />
      {error && <Banner tone="danger">{error}</Banner>}
      <Table
        label="Users"
        columns={columns}
        rows={users.value ?? []}
        keyOf={({ id }) => id}
        lead={({ id, name }) => <Avatar id={id} name={name} />}
        current={dialog && "user" in dialog ? dialog.user.id : null}
        loaded={users}
        empty={<EmptyState icon={Users}>No users yet. Click "Create User" to get started.</EmptyState>}
      />
      {dialog?.kind === "agents" && (
        <UserAgentsDialog user={dialog.user} agents={agents} onClose={close} onSaved={reload} />
      )}
      {(dialog?.kind === "create" || dialog?.kind === "edit") && (
        <UserDialog user={"user" in dialog ? dialog.user : null} onClose={close} onSaved={reload} />
      )}
    </ConsoleScreen>
  );
}
