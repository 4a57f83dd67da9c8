import { Field, FieldNote, Select } from "@core";
import { isModelRole, modelRoleLabel, showPhysicalModels, suggestedModelRole } from "./model-roles";
import { useModelRoles } from "./use-model-roles";

/** Stands in the list for a provider's own model; nobody can choose it. */
const LEGACY_PIN_VALUE = "__legacy__";

export interface ModelSelectFieldProps {
  value: string;
  onChange: (model: string) => void;
  id?: string;
  disabled?: boolean;
  /** Offers to have no model, in these words. */
  emptyLabel?: string;
}

/** The role of an agent's model. Administrators of a machine that says so may name a provider's model instead. */
export function ModelSelectField({ value, onChange, id, disabled, emptyLabel }: ModelSelectFieldProps) {
  const roles = useModelRoles();
  const offered = roles.find((role) => role.value === value);
  const isLegacy = value !== "" && !offered && !isModelRole(value);
  const options = [
    ...(emptyLabel === undefined ? [] : [{ value: "", label: emptyLabel }]),
    ...(isLegacy ? [{ value: LEGACY_PIN_VALUE, label: `Legacy pin: ${value}`, disabled: true }] : []),
    ...(isModelRole(value) && !offered ? [{ value, label: modelRoleLabel(value) }] : []),
    ...roles,
  ];
  return (
    <>
      <Select
        {...(id && { id })}
        options={options}
        value={isLegacy ? LEGACY_PIN_VALUE : value}
        placeholder="Choose a role"
        disabled={disabled}
        onChange={(next) => next !== LEGACY_PIN_VALUE && onChange(next)}
      />
      {offered?.description && <FieldNote>{offered.description}</FieldNote>}
      {isLegacy && (
        <FieldNote>
          {`Legacy model pin (read-only). Suggested role: ${modelRoleLabel(suggestedModelRole(value))}. Choosing a role replaces the pin.`}
        </FieldNote>
      )}
      {showPhysicalModels() && (
        <Field
          mono
          id={undefined}
          aria-label="Physical model id (admin)"
          placeholder="Admin: physical model id (overrides role)"
          disabled={disabled}
          value={isModelRole(value) ? "" : value}
          onChange={({ currentTarget }) => onChange(currentTarget.value.trim())}
        />
      )}
    </>
  );
}
