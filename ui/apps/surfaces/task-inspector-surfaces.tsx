/*
 * Shows, beside a task, one inline surface for every active app that lists task.inspector among
 * its targets, and nothing when none does. The strip picks the apps, and AppBesideTask builds the
 * target that tells an app which task it stands beside.
 */
import { latePart } from "@core";
import { useMemo } from "react";
import type { AppManifest } from "../registry/app-manifest";
import { useActiveApps } from "../registry/app-registry";
import type { TaskSurfaceTarget } from "../widgets/mcp-app-bridge";
import "./task-inspector-surfaces.css";

const McpAppSurface = latePart(() => import("../widgets/mcp-app-surface").then((module) => module.McpAppSurface));

const TARGET = "task.inspector";

type ShownTask = TaskSurfaceTarget["task"];

/** What the workspace's apps show beside a task. */
export function TaskInspectorSurfaces({ task }: { task: ShownTask }) {
  const apps = useActiveApps().filter(({ surface }) => surface?.targets.includes(TARGET));
  if (apps.length === 0) return null;
  return (
    <section className="app-strip" aria-label="Apps" data-testid="task-inspector-surface">
      {apps.map((app) => (
        <AppBesideTask key={`${app.id} ${task.id} ${task.key}`} app={app} task={task} />
      ))}
    </section>
  );
}

function AppBesideTask({ app, task }: { app: AppManifest; task: ShownTask }) {
  // Taken apart into plain values because useMemo compares its dependencies by identity: a task
  // read again may be a new object, but its id and key still compare equal, so the target stays
  // the same.
  const { id, name, surface } = app;
  const { id: taskId, key } = task;
  // Another object would break off the talk with the app whenever the task is read again.
  const target = useMemo(
    (): TaskSurfaceTarget => ({ target: TARGET, app: { id, name }, task: { id: taskId, key } }),
    [id, name, taskId, key],
  );
  return <McpAppSurface appId={id} expectedResourceUri={surface?.resourceUri} variant="inline" surface={target} />;
}
