import { z } from "zod";
import type { StoreFiles } from "./files";

const floorSchema = z.object({ generation: z.int(), fingerprint: z.string().nullable().catch(null) });

export interface BlobIdentity {
  generation: number;
  fingerprint: string;
}

/**
 * The newest blob that this store knows of. Anything older, or anything else of the same generation, was put there by
 * somebody else: it may bring back a token that has been cleared since. The file keeps the mark across restarts.
 */
export class RollbackFloor {
  highWaterGeneration = 0;
  private highWaterFingerprint: string | null = null;
  private loaded = false;

  constructor(
    readonly path: string,
    private readonly files: StoreFiles,
  ) {}

  loadOnce(): void {
    if (!this.loaded) this.loadFloor();
  }

  /** Without a readable file the mark stays as it is: on a first run there is none. */
  loadFloor(): void {
    this.loaded = true;
    try {
      const stored = floorSchema.parse(JSON.parse(this.files.readFileSync(this.path, "utf8")));
      if (stored.generation <= this.highWaterGeneration) return;
      this.highWaterGeneration = stored.generation;
      this.highWaterFingerprint = stored.fingerprint;
    } catch {}
  }

  refuses({ generation, fingerprint }: BlobIdentity): boolean {
    if (generation !== this.highWaterGeneration) return generation < this.highWaterGeneration;
    return this.highWaterFingerprint !== null && fingerprint !== this.highWaterFingerprint;
  }

  raiseTo({ generation, fingerprint }: BlobIdentity): void {
    if (generation < this.highWaterGeneration) return;
    this.highWaterGeneration = generation;
    this.highWaterFingerprint = fingerprint;
  }

  toText(): string {
    return JSON.stringify({ generation: this.highWaterGeneration, fingerprint: this.highWaterFingerprint });
  }
}
