/*
 * Lists a project's documents and lets the user add, switch and delete them, one request for each
 * change. An uploaded file and a pasted text both end in `add`, which posts a name and a content.
 * The list belongs to the parent and changes after the server has agreed, so a refused change
 * leaves the rows as they were. The texts of the paste panel are held by the list component and
 * kept under the project's id, so they outlast the panel.
 */
import {
  Button,
  Field,
  FieldNote,
  FileChooser,
  Icon,
  IconButton,
  requestJson,
  Switch,
  showNotice,
  TextArea,
  useKeptTexts,
  useWrites,
} from "@core";
import { ClipboardPaste, FileText, Trash2, Upload } from "lucide-react";
import { type Dispatch, type SetStateAction, useRef, useState } from "react";
import { formatFileSize, type ProjectFile, parseProjectFile, projectPath } from "./project";

/**
 * Measured in bytes and inclusive: 512,000 / 1024 is the 500KB that the notice names, so a file of
 * 512,000 bytes passes and one of 512,001 does not.
 */
export const KNOWLEDGE_FILE_MAX_BYTES = 512_000;
export const KNOWLEDGE_FILE_EXTENSIONS =
  ".txt,.md,.json,.csv,.js,.ts,.py,.yaml,.yml,.toml,.xml,.html,.css,.sql,.sh,.go,.rs,.rb,.java,.c,.cpp,.h,.tsx,.jsx";

/**
 * What the paste panel starts from and what Cancel puts back. Its type also gives the kept texts
 * their fields, so a new field belongs here first.
 */
const NO_FILE = { name: "", content: "" };

export interface KnowledgeFilesProps {
  projectId: string;
  files: readonly ProjectFile[];
  /**
   * Has to take a function of the list before. Writes for different files can end in any order,
   * and a list built from the `files` of an earlier render would undo the others.
   */
  setFiles: Dispatch<SetStateAction<ProjectFile[]>>;
}

/** The documents that the project's conversations know. Each change counts at once. */
export function KnowledgeFiles({ projectId, files, setFiles }: KnowledgeFilesProps) {
  // The project's id is part of the name, so a text half pasted for one project does not turn up
  // in another.
  const pasted = useKeptTexts(`project-file:${projectId}`, NO_FILE);
  // Opens the panel at once if a kept text is found, even if that is just a name; otherwise the
  // text would be there unseen. Read on the first render alone.
  const [isPasting, setPasting] = useState(pasted.fields.name !== "" || pasted.fields.content !== "");
  const chooser = useRef<HTMLInputElement>(null);
  const { error, running, write } = useWrites();
  const path = `${projectPath(projectId)}/files`;
  // The id has to stay one segment of the path: "a/b" becomes "a%2Fb".
  const pathOf = ({ id }: ProjectFile) => `${path}/${encodeURIComponent(id)}`;

  // Resolves to whether the file was added, which the paste panel waits for. The content is
  // awaited inside the write, so a file that cannot be read fails like a refused request. The new
  // row is set to enabled whatever the reply says, since a reply without that field would be
  // parsed as switched off.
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
  // The size is checked before the content is read, so a file that is too large costs neither
  // memory nor a request.
  const upload = (file: File) => {
    if (file.size > KNOWLEDGE_FILE_MAX_BYTES) void showNotice({ title: "File too large. Max 500KB." });
    else void add(file.name, file.text());
  };
  // Sends the wanted state rather than "toggle". The switch shows `file.enabled` from the list, so
  // it moves once the server has agreed.
  const switchFile = (file: ProjectFile, enabled: boolean) =>
    void write(
      file.id,
      () => requestJson(pathOf(file), { method: "PUT", json: { enabled } }),
      () => setFiles((before) => before.map((other) => (other.id === file.id ? { ...other, enabled } : other))),
    );
  // The row goes by id after the request has succeeded; until then, and after a failure, it stays.
  const remove = (file: ProjectFile) =>
    void write(
      file.id,
      () => requestJson(pathOf(file), { method: "DELETE" }),
      () => setFiles((before) => before.filter(({ id }) => id !== file.id)),
    );

  // An upload and a pasted text share the "create" key, so while one is being sent both buttons
  // show as busy. A chooser that gives no file leads to no upload.
  return (
    <div className="dialog-fields">
      <p className="meta">Upload reference docs. Content will be injected into context when chatting.</p>
      <div className="acts">
        <Button small icon={Upload} busy={running("create")} onClick={() => chooser.current?.click()}>
          Upload file
        </Button>
        <Button small icon={ClipboardPaste} onClick={() => setPasting(true)}>
          Paste text
        </Button>
        <FileChooser
          chooser={chooser}
          label="Upload file"
          accept={KNOWLEDGE_FILE_EXTENSIONS}
          onChoose={([file]) => file && upload(file)}
        />
      </div>
      {error && <FieldNote error>{error}</FieldNote>}
      {isPasting && (
        <PastePanel pasted={pasted} saving={running("create")} onSave={add} onClose={() => setPasting(false)} />
      )}
      {files.length === 0 && !isPasting && (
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
  pasted: ReturnType<typeof useKeptTexts<typeof NO_FILE>>;
  /**
   * Also true while an upload runs.
   */
  saving: boolean;
  /** Tells whether the file was added. */
  onSave: (name: string, content: string) => Promise<boolean>;
  onClose: () => void;
}

function PastePanel({ pasted, saving, onSave, onClose }: PastePanelProps) {
  const { fields, field, change, clear } = pasted;
  const { name, content } = fields;
  const save = async () => {
    // After a failure the panel stays open with its text, so that it can be saved again.
    if (!(await onSave(name, content))) return;
    clear();
    onClose();
  };
  const cancel = () => {
    // Without this the kept text would open the panel again the next time the tab is shown.
    change(NO_FILE);
    onClose();
  };
  // Save needs a name and a content that are more than blanks, but sends both as typed, untrimmed.
  return (
    <div className="paste-panel">
      <Field autoFocus aria-label="File name" placeholder="File name (e.g. api-docs.md)" {...field("name")} />
      <TextArea
        mono
        rows={6}
        aria-label="File content"
        placeholder="Paste file content here..."
        {...field("content")}
      />
      <div className="acts">
        <Button small onClick={cancel}>
          Cancel
        </Button>
        <Button small busy={saving} disabled={!name.trim() || !content.trim()} onClick={() => void save()}>
          Save
        </Button>
      </div>
    </div>
  );
}
