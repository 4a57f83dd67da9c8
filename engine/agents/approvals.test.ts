import { join } from "node:path";
import { expect, test } from "vitest";
import { Store } from "../core/store";
import { openSample, signIn, temporaryFolder } from "../test-client";

test("what waits for a decision is found at once among years of decided calls", async () => {
  const dataDir = temporaryFolder();
  await (await openSample({ dataDir })).close();
  const store = new Store(join(dataDir, "engine.db"));
  store.run(
    `WITH RECURSIVE numbers (i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM numbers WHERE i < 20000),
       known AS MATERIALIZED (SELECT * FROM records WHERE kind = 'approval' LIMIT 1)
     INSERT INTO records (kind, id, scope, position, data)
     SELECT kind, 'apr_' || i, 'ch_firmware', '2020', json_set(data, '$.channel_id', 'ch_firmware', '$.id', 'apr_' || i, '$.status', 'approved', '$.trace_id', 'run_' || i) FROM numbers, known`,
  );
  store.close();
  const jonas = await signIn(await openSample({ dataDir }), "Jonas");
  // Whoever had the engine go through all of them each time would be turned down as too busy.
  for (let look = 0; look < 200; look++) {
    const { approvals } = (await jonas.get("/api/admin/approvals?status=pending")).body;
    expect(approvals).toHaveLength(3);
    expect((await jonas.get("/api/user/pending?channel_id=ch_firmware")).body.approvals).toHaveLength(1);
  }
});
