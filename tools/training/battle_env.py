"""Headless battles as a training environment for heroes.

    from tools.training.battle_env import BattleEnv
    env = BattleEnv(workers=2, battles=16, level=3)       # 32 duels against bots of level 3
    observations, info = env.reset(seed=1)
    observations, rewards, terminated, truncated, info = env.step(actions)

learning/trainer.py describes these values. The options are those of build/arena: map, players, agents, team, level,
seconds, agent, and plain=1 for directions on the map instead of directions relative to the nearest enemy.
"""
import pathlib
import subprocess

from learning.trainer import AgentEnv

ARENA = pathlib.Path(__file__).resolve().parents[2] / "build" / "arena"


class BattleEnv(AgentEnv):
    def __init__(self, workers=2, battles=16, seed=1, program=ARENA, **options):
        texts = [str(text) for name, value in options.items() for text in (f"--{name}", value)]

        def start(port):
            self.workers = [subprocess.Popen([program, "trainer", str(port), "--battles", str(battles), "--seed",
                                              str(seed + i * battles), *texts]) for i in range(workers)]
            return self.workers

        super().__init__(workers, 0, start)

    def close(self):
        super().close()
        for worker in self.workers:
            worker.wait()
