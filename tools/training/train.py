"""./play train: trains a policy that wins battles, and stores it."""
import argparse
import contextlib
import csv
import pathlib
import subprocess
import sys
import time

import numpy as np

from learning.ppo import Ppo
from tools.training.battle_env import ARENA, BattleEnv

ROOT = ARENA.parents[1]


def draw(path, rows, title):
    """Writes the learning curve as SVG: share of episodes won over the number of decisions."""
    width, height, left, bottom = 800, 420, 60, 50
    most = max(rows[-1][0], 1)

    def place(x, y):
        return f"{left + x / most * (width - left - 40):.1f},{height - bottom - y * (height - bottom - 40):.1f}"

    smooth, points = rows[0][1], []
    for decisions, won, _ in rows:
        smooth += 0.2 * (won - smooth)
        points.append(place(decisions, smooth))
    lines = [f'<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 {width} {height}" font-family="sans-serif" '
             f'font-size="14"><rect width="100%" height="100%" fill="white"/>',
             f'<text x="{width / 2}" y="24" text-anchor="middle" font-size="17">{title}</text>']
    for share in range(0, 101, 25):
        x, y = place(0, share / 100).split(",")
        lines.append(f'<path d="M{x} {y}H{width - 40}" stroke="#ddd"/>'
                     f'<text x="{left - 8}" y="{float(y) + 5}" text-anchor="end">{share}%</text>')
    for part in range(5):
        x, y = place(most * part / 4, 0).split(",")
        lines.append(f'<text x="{x}" y="{float(y) + 20}" text-anchor="middle">{most * part / 4e6:.1f} M</text>')
    lines.append(f'<path d="M{" L".join(points)}" fill="none" stroke="#1f6fb4" stroke-width="2.5"/>')
    lines.append(f'<text x="{width / 2}" y="{height - 8}" text-anchor="middle">decisions</text></svg>')
    path.write_text("\n".join(lines))


def read_demonstration(path):
    """Observations, discrete and continuous actions of a recording; see learning/demonstration.h for the format."""
    data = path.read_bytes()
    name = int(np.frombuffer(data, "<i4", 1, 8)[0])
    seen, continuous, count = np.frombuffer(data, "<i4", 3, 12 + name)
    start, words = 12 + name + 4 * (3 + count), seen + continuous + count + 2
    rows = np.frombuffer(data[start:start + (len(data) - start) // (4 * words) * 4 * words], "<i4").reshape(-1, words)
    floats = rows.view("<f4")
    return floats[:, :seen], rows[:, seen + continuous:seen + continuous + count], floats[:, seen:seen + continuous]


def main():
    p = argparse.ArgumentParser(prog="./play train", formatter_class=argparse.ArgumentDefaultsHelpFormatter)
    p.add_argument("--minutes", type=float, default=3, help="duration of the training")
    p.add_argument("--decisions", type=float, default=0, help="stop after so many million decisions instead")
    p.add_argument("--out", default=str(ROOT / "build" / "training" / "fighter"), help="path of policy, log and curve, without extension")
    p.add_argument("--workers", type=int, default=2, help="processes that run battles; learning takes another core")
    p.add_argument("--battles", type=int, default=32, help="battles per worker")
    p.add_argument("--level", type=int, default=9, help="the bots' strength")
    p.add_argument("--players", type=int, default=2, help="players in a battle")
    p.add_argument("--agents", type=int, default=1, help="how many of the players learn")
    p.add_argument("--team", type=int, default=1, help="players in a team")
    p.add_argument("--map", default="Drill", help="Orchard: the versus mode, two teams that gather fruit")
    p.add_argument("--seconds", type=int, default=30, help="time limit of an episode")
    p.add_argument("--agent", default="Training/Fighter", help="the agent's sensors, actuator and rewards, a file of the content")
    p.add_argument("--plain", type=int, default=0, help="1: directions on the map; 0: relative to the nearest enemy")
    p.add_argument("--demonstration", help="a recording for imitation learning before the training")
    p.add_argument("--seed", type=int, default=1, help="random seed")
    a = p.parse_args()

    options = {name: getattr(a, name) for name in ("level", "players", "agents", "team", "map", "seconds", "agent", "plain")}
    env = BattleEnv(a.workers, a.battles, a.seed * 100000, **options)
    ppo = Ppo(env, normalize=bool(a.plain), seed=a.seed)
    out = pathlib.Path(a.out.removesuffix(".policy"))
    out.parent.mkdir(parents=True, exist_ok=True)

    def result(ending):
        return out.with_name(out.name + ending)  # with_suffix would store "level5.1" and "level5.2" in the same files

    if a.demonstration:
        file = pathlib.Path(a.demonstration)
        if not a.plain:
            file = result(".told")
            subprocess.run([ARENA, "tell", a.demonstration, file, "--agent", a.agent], check=True)
        ppo.copy(*read_demonstration(file))
        print("Imitation learning has finished.", flush=True)
    begin, rows, shown = time.time(), [], 0
    with contextlib.suppress(KeyboardInterrupt):  # Ctrl-C ends the training early
        while (ppo.decisions < a.decisions * 1e6) if a.decisions else (time.time() - begin < a.minutes * 60):
            told = {**ppo.update(), "seconds": time.time() - begin}
            if not rows:
                last = result(".policy")
                if last.exists():
                    last.replace(result(time.strftime(".%F-%H%M%S.policy", time.localtime(last.stat().st_mtime))))
                log = csv.writer(open(result(".csv"), "w", buffering=1))
                log.writerow(told)
            log.writerow([round(value, 3) for value in told.values()])
            rows.append((told["decisions"], told["won"], told["reward"]))
            if time.time() - shown > 10:
                shown = time.time()
                _, won, reward = np.mean(rows[-10:], axis=0)
                print(f"{told['seconds']:5.0f} s  {told['decisions'] / 1e6:5.2f} million decisions  "
                      f"reward {reward:6.1f}  won {won:4.0%} {'#' * round(won * 40)}", flush=True)
                ppo.policy.store(result(".policy"), env.name)
    if not rows:
        sys.exit("The training was too short for any results.")
    ppo.policy.store(result(".policy"), env.name)
    draw(result(".svg"), rows, f"Fights won against bots of level {a.level}")
    env.close()
    print(f"The policy is {result('.policy')}, the curve {result('.svg')}.")


if __name__ == "__main__":
    try:
        main()
    except (ConnectionError, subprocess.CalledProcessError):
        sys.exit("Training stopped: a worker process has ended, see its error above.")
