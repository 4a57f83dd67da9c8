/*
 * Shows the model of a chat on a small button and opens a menu to choose another. The list is
 * asked for once, when the picker mounts. The choice belongs to the caller, who gets the id and
 * passes it back as `currentModel`, which moves the check mark.
 */
import { Button, Icon, Menu, requestJson, takeAnswer, useMenuButton } from "@core";
import { Brain, ChevronDown, ChevronUp, Cpu } from "lucide-react";
import { useEffect, useState } from "react";
import {
  type ModelCatalogEntry,
  modelEntryLabel,
  modelLabel,
  parseModelCatalog,
  showPhysicalModels,
  visibleModels,
} from "./model-roles";

export interface ModelPickerProps {
  currentModel: string;
  onModelChange: (id: string) => void;
}

/**
 * Providers' own models drop out unless showPhysicalModels says otherwise. That is read when the
 * answer comes, so a later change of the setting shows only after a new mount.
 */
function useModelCatalog(): readonly ModelCatalogEntry[] {
  const [entries, setEntries] = useState<readonly ModelCatalogEntry[]>([]);
  // Without a list the chip still names the model in use.
  useEffect(
    () =>
      takeAnswer(requestJson("/api/models", { parse: parseModelCatalog }), (models) =>
        setEntries(visibleModels(models, showPhysicalModels())),
      ),
    [],
  );
  return entries;
}

/** The model for the next turns of a chat. */
export function ModelPicker({ currentModel, onModelChange }: ModelPickerProps) {
  const entries = useModelCatalog();
  // `menu` is set only while the menu is open, so it also picks the chevron.
  const { button, menu } = useMenuButton();
  return (
    <>
      <Button kind="quiet" small title="Model" {...button} disabled={entries.length === 0 && !currentModel}>
        <Icon icon={Cpu} size="sm" />
        <span className="cut">{modelLabel(currentModel, entries) || "Model"}</span>
        <Icon icon={menu ? ChevronUp : ChevronDown} size="sm" />
      </Button>
      {menu && entries.length > 0 && (
        <Menu
          label="Model"
          placement="top-start"
          {...menu}
          items={entries.map((entry) => ({
            key: entry.id,
            label: modelEntryLabel(entry),
            role: "menuitemradio",
            checked: entry.id === currentModel,
            trailing: entry.thinking && <Icon icon={Brain} size="sm" aria-label="Thinks before it answers" />,
            hint: entry.provider,
            onSelect: () => onModelChange(entry.id),
          }))}
        />
      )}
    </>
  );
}
