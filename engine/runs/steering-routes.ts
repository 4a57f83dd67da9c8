/*
 * Lets a person take over a run, hand it back and look at pictures of what its agent has open.
 * Requests pass `readable` or the stricter `steerable` before anything else happens. Who holds
 * control is kept by `agentControl`, while the descriptions of pictures stay in a map in memory
 * that the POST route fills and the two GET routes read.
 */
import { z } from "zod";
import type { Api } from "../core/api";
import { newId } from "../core/ids";
import { Allowance } from "../core/limits/allowance";
import { notFound } from "../core/refusal";
import type { Engine } from "../engine";
import type { Person } from "../people/people";
import { nightPicture } from "../sample/night-picture";
import { hasEnded, type Run } from "./run";

/**
 * Describes one picture without its bytes; these are taken from `nightPicture` when the content is
 * asked for.
 */
interface Frame {
  id: string;
  created_at: string;
  expires_at: string;
  size_bytes: number;
  mime: "image/png";
}

const minute = 60_000;
/**
 * Serves both as the allowance and as the number of pictures kept for a run.
 */
const mostInAMinute = 20;

/** The latest pictures of one run, and how soon there may be more. */
class Pictures {
  readonly allowance = new Allowance(mostInAMinute, mostInAMinute / 60);
  frames: Frame[] = [];
}

/** Taking over a run, and seeing what its agent has on the screen. */
export function registerSteering(api: Api, { runs, agentControl }: Engine): void {
  /** By their runs; none outlives the engine. */
  const pictures = new Map<string, Pictures>();

  // An unknown run and one the person may not read give the same answer, so ids cannot be probed.
  const readable = (person: Person, id: string): Run => {
    const run = runs.get(id);
    if (!run || !runs.mayRead(person, run)) throw notFound("run");
    return run;
  };
  const steerable = (person: Person, id: string): Run => {
    const run = readable(person, id);
    if (!agentControl.maySteer(person, run)) throw notFound("run");
    return run;
  };

  api.user("GET /api/user/runs/:id/control", ({ person, params }) => ({
    control: agentControl.shown(person, readable(person, params.id)),
  }));

  api.user("POST /api/user/runs/:id/control/take", ({ person, params }) => {
    const run = steerable(person, params.id);
    agentControl.take(person, run);
    return { control: agentControl.shown(person, run) };
  });

  api.user("POST /api/user/runs/:id/control/release", ({ person, params, body }) => {
    const run = steerable(person, params.id);
    // The epoch ties the release to one particular take, so a late request cannot end a newer one.
    agentControl.release(person, run, body({ epoch: z.number().int().min(0) }).epoch);
    return { control: agentControl.shown(person, run) };
  });

  /** The sample's agents browse pages of their station; this is the one that they have open. */
  const capture = (run: Run) => {
    // The checks go from lasting to passing reasons, and `Pictures` is made only once a picture is
    // possible.
    if (hasEnded(run)) return { state: "run_not_active" };
    if (!runs.steps(run.id).some(({ phase }) => phase === "browser")) return { state: "no_browser_yet" };
    const own = pictures.get(run.id) ?? new Pictures();
    pictures.set(run.id, own);
    // Asked before taking, so a refused request uses up nothing.
    if (own.allowance.wait()) return { state: "rate_limited", retry_after_s: 30 };
    own.allowance.take();
    const now = Date.now();
    const frame: Frame = {
      id: newId("frame"),
      created_at: new Date(now).toISOString(),
      expires_at: new Date(now + 10 * minute).toISOString(),
      size_bytes: nightPicture.content.length,
      mime: "image/png",
    };
    // The 21st picture pushes out the first, whose content then answers 404.
    own.frames = [...own.frames, frame].slice(-mostInAMinute);
    return { state: "ready", frame };
  };

  api.user("POST /api/user/runs/:id/frames", ({ person, params }) => capture(steerable(person, params.id)));

  api.user("GET /api/user/runs/:id/frames/latest", ({ person, params }) => {
    const frame = pictures.get(steerable(person, params.id).id)?.frames.at(-1);
    return frame ? { state: "ready", frame } : { state: "none" };
  });

  api.user("GET /api/user/runs/:id/frames/:frame/content", ({ person, params, reply }) => {
    const { id } = steerable(person, params.id);
    const frame = pictures.get(id)?.frames.find((known) => known.id === params.frame);
    if (!frame) throw notFound("frame");
    return reply.type(frame.mime).header("Cache-Control", "no-store").send(nightPicture.content);
  });
}
