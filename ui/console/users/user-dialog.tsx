import { Avatar, DialogLine, Field, FormDialog, Radio } from "@core";
import { KeyRound, Mail, ShieldCheck, User, UserPlus } from "lucide-react";
import { useState } from "react";
import { type AdminUser, createUser, type UserForm, updateUser } from "./admin-users";

const ROLES = [
  { value: "user", label: "User" },
  { value: "admin", label: "Admin" },
];

export interface UserDialogProps {
  /** Whose account is changed; null makes a new one. */
  user: AdminUser | null;
  onClose: () => void;
  onSaved: () => void;
}

export function UserDialog({ user, onClose, onSaved }: UserDialogProps) {
  const { name = "", email = "", role = "user" } = user ?? {};
  const [form, setForm] = useState<UserForm>({ name, email, role, password: "" });
  const field = (key: "name" | "email" | "password", label: string) => ({
    value: form[key],
    placeholder: label,
    "aria-label": label,
    required: !user,
    autoComplete: key === "password" ? "new-password" : "off",
    onChange: (event: React.ChangeEvent<HTMLInputElement>) => setForm({ ...form, [key]: event.target.value }),
  });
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
      onClose={onClose}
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
            <Radio
              key={value}
              name="role"
              checked={form.role === value}
              onChange={() => setForm({ ...form, role: value })}
            >
              {label}
            </Radio>
          ))}
        </div>
      </DialogLine>
    </FormDialog>
  );
}
