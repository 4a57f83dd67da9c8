/*
 * Shows one form for two tasks: without a user it creates an account, with one it changes that
 * account. Name, email and role live in useKeptForm and the password in plain state; both are
 * joined into the UserForm that createUser or updateUser sends.
 */
import { Avatar, DialogLine, dropKeptText, Field, FormDialog, Radio, useKeptForm } from "@core";
import { KeyRound, Mail, ShieldCheck, User, UserPlus } from "lucide-react";
import { useState } from "react";
import { type AdminUser, createUser, type UserForm, updateUser } from "./admin-users";

const ROLES = [
  { value: "user", label: "User" },
  { value: "admin", label: "Admin" },
];

/**
 * useKeptForm and dropKeptText must get the same key, or closing would drop something other than
 * this form's draft.
 */
const NEW_USER = "new-user";

export interface UserDialogProps {
  /** Whose account is changed; null makes a new one. */
  user: AdminUser | null;
  onClose: () => void;
  onSaved: () => void;
}

export function UserDialog({ user, onClose, onSaved }: UserDialogProps) {
  // For a new account these defaults fill the form, so its role is "user" unless another is
  // picked.
  const { name = "", email = "", role = "user" } = user ?? {};
  const [kept, change] = useKeptForm(user ? null : NEW_USER, () => ({ name, email, role }));
  // Held apart so that the password is never handed to useKeptForm.
  const [password, setPassword] = useState("");
  const form: UserForm = { ...kept, password };
  const close = () => {
    // Only a new account has a key, so there is nothing to drop after an edit.
    if (!user) dropKeptText(NEW_USER);
    onClose();
  };
  const field = (key: "name" | "email" | "password", label: string) => ({
    value: form[key],
    placeholder: label,
    "aria-label": label,
    required: !user,
    autoComplete: key === "password" ? "new-password" : "off",
    onChange: ({ target: { value } }: React.ChangeEvent<HTMLInputElement>) =>
      key === "password" ? setPassword(value) : change({ [key]: value }),
  });
  // Counts for a new account only; the role is left out because it has a default. When editing,
  // check lets blank fields pass and updateUser picks what to send.
  const isComplete = form.name && form.email && form.password;

  return (
    <FormDialog
      icon={UserPlus}
      mark={user ? <Avatar id={user.id} name={user.name} /> : undefined}
      title={user ? "Edit User" : "Create User"}
      submitLabel={user ? "Update" : "Create"}
      busyLabel="Saving..."
      check={() => (user || isComplete ? null : "All fields are required")}
      send={() => (user ? updateUser(user, form) : createUser(form))}
      onDone={onSaved}
      onClose={close}
    >
      <DialogLine icon={User}>
        <Field data-autofocus="" {...field("name", "Name")} />
      </DialogLine>
      <DialogLine icon={Mail}>
        <Field type="email" {...field("email", "Email")} />
      </DialogLine>
      <DialogLine icon={KeyRound}>
        <Field
          type="password"
          {...field("password", user ? "New password (leave blank to keep)" : "Password (min 8 characters)")}
        />
      </DialogLine>
      <DialogLine icon={ShieldCheck}>
        <div className="acts" role="radiogroup" aria-label="Role">
          {ROLES.map(({ value, label }) => (
            <Radio key={value} name="role" checked={form.role === value} onChange={() => change({ role: value })}>
              {label}
            </Radio>
          ))}
        </div>
      </DialogLine>
    </FormDialog>
  );
}
