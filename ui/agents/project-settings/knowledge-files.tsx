import {
  Button,
  Field,
  FieldNote,
  Icon,
  IconButton,
  requestJson,
  Switch,
  showNotice,
  TextArea,
  useWrites,
} from "@core";
import { ClipboardPaste, FileText, Trash2, Upload } from "lucide-react";
import { type Dispatch, type SetStateAction, useRef } from "react";
import { formatFileSize, type ProjectFile, parseProjectFile, projectPath } from "./project";

export const KNOWLEDGE_FILE_MAX_BYTES = 512_000;
export const KNOWLEDGE_FILE_EXTENSIONS =
  ".txt,.md,.json,.csv,.js,.ts,.py,.yaml,.yml,.toml,.xml,.html,.css,.sql,.sh,.go,.rs,.rb,.java,.c,.cpp,.h,.tsx,.jsx";

/** A file that is being written or pasted. */
export interface PastedFile {
  name: string;
  content: string;
}

export interface KnowledgeFilesProps {
  projectId: string;
  files: readonly ProjectFile[];
  setFiles: Dispatch<SetStateAction<ProjectFile[]>>;
  /** Null while nobody pastes. It is the dialog's, so that a look at another tab costs nothing. */
  pasted: PastedFile | null;
  setPasted: (file: PastedFile | null) => void;
}

/** The documents that the project's conversations know. Each change counts at once. */
export function KnowledgeFiles({ projectId, files, setFiles, pasted, setPasted }: KnowledgeFilesProps) {
  const chooser = useRef<HTMLInputElement>(null);
  const { error, running, write } = useWrites();
  const path = `${projectPath(projectId)}/files`;
  const pathOf = ({ id }: ProjectFile) => `${path}/${encodeURIComponent(id)}`;

  const add = (name: string, content: string | Promise<string>) =>
    write(
      "create",
      async () =>
        requestJson(path, {
          method: "POST",
          makesOne: true,
          json: { name, content: await content },
          parse: parseProjectFile,
        }),
      (file) => setFiles((before) => [...before, { ...file, enabled: true }]),
    );
  const upload = (file: File) => {
    if (file.size > KNOWLEDGE_FILE_MAX_BYTES) void showNotice({ title: "File too large. Max 500KB." });
    else void add(file.name, file.text());
  };
  const switchFile = (file: ProjectFile, enabled: boolean) =>
    void write(
      file.id,
      () => requestJson(pathOf(file), { method: "PUT", json: { enabled } }),
      () => setFiles((before) => before.map((other) => (other.id === file.id ? { ...other, enabled } : other))),
    );
  const remove = (file: ProjectFile) =>
    void write(
      file.id,
      () => requestJson(pathOf(file), { method: "DELETE" }),
      () => setFiles((before) => before.filter(({ id }) => id !== file.id)),
    );

  return (
    <div className="dialog-fields">
      <p className="meta">Upload reference docs. Content will be injected into context when chatting.</p>
      <div className="acts">
        <Button small icon={Upload} busy={running("create")} onClick={() => chooser.current?.click()}>
          Upload file
        </Button>
        <Button small icon={ClipboardPaste} onClick={() => setPasted(pasted ?? { name: "", content: "" })}>
          Paste text
        </Button>
        <input
          ref={chooser}
          type="file"
          hidden
          aria-label="Upload file"
          accept={KNOWLEDGE_FILE_EXTENSIONS}
          onChange={({ currentTarget }) => {
            const [file] = currentTarget.files ?? [];
            // Else the same file could not be picked again.
            currentTarget.value = "";
            if (file) upload(file);
          }}
        />
      </div>
      {error && <FieldNote error>{error}</FieldNote>}
      {pasted && <PastePanel file={pasted} onChange={setPasted} saving={running("create")} onSave={add} />}
      {files.length === 0 && !pasted && (
        <p className="meta">No files yet. Upload documents to provide context for the AI.</p>
      )}
      <ul className="project-files">
        {files.map((file) => (
          <li key={file.id} className="project-file">
            <Icon icon={FileText} />
            <div className="grow">
              <div className="cut">{file.name}</div>
              <div className="meta">
                {file.type} · {formatFileSize(file.sizeBytes)}
              </div>
            </div>
            <IconButton icon={Trash2} label="Delete" onClick={() => remove(file)} />
            <Switch
              checked={file.enabled}
              label={`Use ${file.name}`}
              title={file.enabled ? "Disable" : "Enable"}
              onChange={(enabled) => switchFile(file, enabled)}
            />
          </li>
        ))}
      </ul>
    </div>
  );
}

interface PastePanelProps {
  file: PastedFile;
  onChange: (file: PastedFile | null) => void;
  saving: boolean;
  /** Tells whether the file was added. */
  onSave: (name: string, content: string) => Promise<boolean>;
}

function PastePanel({ file, onChange, saving, onSave }: PastePanelProps) {
  const { name, content } = file;
  const save = async () => {
    if (await onSave(name, content)) onChange(null);
  };
  return (
    <div className="paste-panel">
      <Field
        autoFocus
        aria-label="File name"
        placeholder="File name (e.g. api-docs.md)"
        value={name}
        onChange={({ currentTarget }) => onChange({ ...file, name: currentTarget.value })}
      />
      <TextArea
        mono
        rows={6}
        aria-label="File content"
        placeholder="Paste file content here..."
        value={content}
        onChange={({ currentTarget }) => onChange({ ...file, content: currentTarget.value })}
      />
      <div className="acts">
        <Button small onClick={() => onChange(null)}>
          Cancel
        </Button>
        <Button small busy={saving} disabled={!name.trim() || !content.trim()} onClick={() => void save()}>
          Save
        </Button>
      </div>
    </div>
  );
}
