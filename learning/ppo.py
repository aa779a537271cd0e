"""Proximal policy optimization (PPO) for any AgentEnv. Stores policies that games run without Python."""
import os
import struct
import time

import numpy as np
import torch
from torch import nn


def mlp(sizes, gain):
    layers = []
    for i, (inputs, outputs) in enumerate(zip(sizes, sizes[1:])):
        layer, is_last = nn.Linear(inputs, outputs), i == len(sizes) - 2
        nn.init.orthogonal_(layer.weight, gain if is_last else 2 ** 0.5)
        nn.init.zeros_(layer.bias)
        layers += [layer] if is_last else [layer, nn.ReLU()]
    return nn.Sequential(*layers)


class Policy(nn.Module):
    """The network's outputs: means of the continuous actions, then a logit for each choice of each branch."""

    def __init__(self, observations, continuous, branches, hidden=128):
        super().__init__()
        self.continuous, self.branches = continuous, list(branches)
        self.layers = mlp([observations, hidden, hidden, continuous + sum(branches)], 0.01)
        self.log_std = nn.Parameter(torch.full((continuous,), -0.7))
        self.mean, self.deviation = torch.zeros(observations), torch.ones(observations)

    def scaled(self, seen):
        return ((seen - self.mean) / self.deviation).clamp(-10, 10)

    def forward(self, scaled, mask):
        out = self.layers(scaled)
        means, logits = out[..., :self.continuous], out[..., self.continuous:].masked_fill(~mask, -1e9)
        logs = [part.log_softmax(-1) for part in logits.split(self.branches, -1)]
        return torch.distributions.Normal(means, self.log_std.exp()), logs

    def sample(self, scaled, mask):
        means, logs = self(scaled, mask)
        picks = torch.stack([(log - torch.empty_like(log).exponential_().log()).argmax(-1) for log in logs], -1)
        values = means.sample()
        return picks, values, self.likelihood(means, logs, picks, values)

    def likelihood(self, means, logs, picks, values):
        chosen = sum(log.gather(-1, picks[..., i:i + 1])[..., 0] for i, log in enumerate(logs))
        return chosen + means.log_prob(values).sum(-1)

    def store(self, path, name):
        """Writes the format of learning/stored_policy.h. The first layer includes the input scaling."""
        layers = [m for m in self.layers if isinstance(m, nn.Linear)]
        part = f"{path}.part"  # replaces the last one when it is complete
        with open(part, "wb") as file:
            file.write(b"PLCY" + struct.pack("<2i", 1, len(name.encode())) + name.encode())
            file.write(struct.pack(f"<{4 + len(self.branches)}i", layers[0].in_features, self.continuous,
                                   len(self.branches), *self.branches, len(layers)))
            for i, layer in enumerate(layers):
                weight, bias = layer.weight.detach().clone(), layer.bias.detach().clone()
                if i == 0:
                    weight /= self.deviation
                    bias -= weight @ self.mean
                file.write(struct.pack("<2i", layer.in_features, layer.out_features))
                file.write(weight.numpy().astype("<f4").tobytes() + bias.numpy().astype("<f4").tobytes())
        os.replace(part, path)


class Running:
    """Running mean and standard deviation."""

    def __init__(self, shape=()):
        self.count, self.mean, self.square = 1e-4, np.zeros(shape), np.ones(shape)

    def add(self, values):
        values = values.reshape(-1, *self.mean.shape).astype(float)
        self.count += len(values)
        share = len(values) / self.count
        self.mean += share * (values.mean(0) - self.mean)
        self.square += share * ((values ** 2).mean(0) - self.square)

    def deviation(self):
        return np.sqrt(np.maximum(self.square - self.mean ** 2, 1e-6))


class Ppo:
    def __init__(self, env, threads=1, steps=128, epochs=3, minibatches=8, learning_rate=5e-4, gamma=0.99,
                 gae_lambda=0.95, entropy_weight=0.01, hidden=128, normalize=False, seed=1):
        torch.manual_seed(seed)
        self.env, self.threads, self.steps, self.epochs, self.minibatches = env, threads, steps, epochs, minibatches
        self.gamma, self.gae_lambda, self.entropy_weight, self.normalize = gamma, gae_lambda, entropy_weight, normalize
        self.policy = Policy(env.observations, env.continuous, env.branches, hidden)
        self.value = mlp([env.observations, hidden, hidden, 1], 1.0)
        self.parameters, self.learning_rate = [*self.policy.parameters(), *self.value.parameters()], learning_rate
        self._begin()
        self.seen, self.returns, self.discounted = Running(env.observations), Running(), np.zeros(env.agents)
        self.earned = np.zeros(env.agents)  # total reward of the running episodes
        self.decisions, self.updates, self.copied = 0, 0, False
        raw, info = env.reset(seed)
        self.now, self.mask, self.asks = self._take(raw, info)

    def _take(self, raw, info):
        if self.normalize and self.updates < 50:  # then fixed, so that the policy's inputs keep their scale
            self.seen.add(raw)
            self.policy.mean = torch.from_numpy(self.seen.mean).float()
            self.policy.deviation = torch.from_numpy(self.seen.deviation()).float()
        return (self.policy.scaled(torch.from_numpy(raw)), torch.from_numpy(info["action_mask"]).bool(),
                torch.from_numpy(info["asks"]))

    def copy(self, seen, discrete, continuous, epochs=20):
        """Imitation learning from a demonstration."""
        seen = torch.from_numpy(seen.copy())
        if self.normalize:
            self.seen.add(seen.numpy())
            self.policy.mean = torch.from_numpy(self.seen.mean).float()
            self.policy.deviation = torch.from_numpy(self.seen.deviation()).float()
        seen, discrete = self.policy.scaled(seen), torch.from_numpy(discrete.astype("i8"))
        values, mask = torch.from_numpy(continuous.copy()).clamp(-1, 1), torch.ones(1, sum(self.env.branches)).bool()
        torch.set_num_threads(self.threads)
        for _ in range(epochs):
            for index in torch.randperm(len(seen)).split(1024):
                means, logs = self.policy(seen[index], mask)
                self._improve(-self.policy.likelihood(means, logs, discrete[index], values[index]).mean())
        self.copied = True
        self._begin()

    def _begin(self):  # resets the optimizer's momentum
        self.optimizer = torch.optim.Adam(self.parameters, self.learning_rate, eps=1e-5)

    def _improve(self, loss):
        self.optimizer.zero_grad(set_to_none=True)  # parameters without a gradient stay unchanged
        loss.backward()
        nn.utils.clip_grad_norm_(self.parameters, 0.5)
        self.optimizer.step()

    def update(self):
        """Runs some steps and learns from them. Returns statistics of the episodes that ended."""
        env, T, N = self.env, self.steps, self.env.agents
        started, ends, won, earned = time.time(), 0, 0, 0.0
        seen, masks, asks = torch.zeros(T, N, env.observations), [], torch.zeros(T, N, dtype=torch.bool)
        picks, values = torch.zeros(T, N, len(env.branches), dtype=torch.long), torch.zeros(T, N, env.continuous)
        old, rewards, over = torch.zeros(T, N), torch.zeros(T, N), torch.zeros(T, N)
        torch.set_num_threads(1)  # faster than several for so few rows
        with torch.no_grad():
            for t in range(T):
                seen[t], asks[t] = self.now, self.asks
                masks.append(self.mask)
                picks[t], values[t], old[t] = self.policy.sample(self.now, self.mask)
                raw, reward, terminated, truncated, info = env.step(picks[t].numpy(), values[t].clamp(-1, 1).numpy())
                ended = terminated | truncated
                ends, won = ends + ended.sum(), won + (terminated & (reward > 0)).sum()
                self.earned += reward
                earned += self.earned[ended].sum()
                self.earned[ended] = 0
                self.discounted = self.discounted * self.gamma + reward
                self.returns.add(self.discounted)
                self.discounted[ended] = 0
                reward = reward / float(self.returns.deviation())
                if truncated.any():  # truncated: add the estimated value of the last state
                    last = self.policy.scaled(torch.from_numpy(info["final_observation"][truncated]))
                    reward[truncated] += self.gamma * self.value(last)[:, 0].numpy()
                rewards[t], over[t] = torch.from_numpy(reward), torch.from_numpy(ended)
                self.now, self.mask, self.asks = self._take(raw, info)
            simulated = time.time()
            torch.set_num_threads(self.threads)
            # Generalized advantage estimation (GAE).
            estimates, next_estimate = self.value(seen)[..., 0], self.value(self.now)[:, 0]
            advantage, advantages = torch.zeros(N), torch.zeros(T, N)
            for t in reversed(range(T)):
                on = 1 - over[t]
                td_error = rewards[t] + self.gamma * next_estimate * on - estimates[t]
                accumulated = td_error + self.gamma * self.gae_lambda * on * advantage
                # Steps without a decision, of dead characters for example, count for the last decision.
                advantage = torch.where(asks[t], accumulated, advantage * on)
                next_estimate = torch.where(asks[t], estimates[t], rewards[t] / self.gamma + next_estimate * on)
                advantages[t] = advantage
        rows = asks.flatten()
        flat = [x.flatten(0, 1)[rows] for x in (seen, torch.stack(masks), picks, values, old, advantages,
                                                advantages + estimates)]
        for _ in range(self.epochs):
            for index in torch.randperm(len(flat[0])).split(len(flat[0]) // self.minibatches + 1):
                s, m, p, v, before, a, r = (x[index] for x in flat)
                means, logs = self.policy(s, m)
                entropy = -sum((log.exp() * log).sum(-1) for log in logs).mean() + means.entropy().sum(-1).mean()
                a = (a - a.mean()) / (a.std() + 1e-8)
                ratio = (self.policy.likelihood(means, logs, p, v) - before).exp()
                loss = 0.5 * (self.value(s)[:, 0] - r).pow(2).mean()
                if not self.copied or self.updates >= 10:  # after imitation, first train the value network
                    loss = loss - torch.min(ratio * a, ratio.clamp(0.8, 1.2) * a).mean() - self.entropy_weight * entropy
                self._improve(loss)
        self.updates, self.decisions = self.updates + 1, self.decisions + int(rows.sum())
        return {"decisions": self.decisions, "episodes": int(ends), "won": won / max(ends, 1),
                "reward": earned / max(ends, 1), "choice": float(entropy),
                "play": simulated - started, "learn": time.time() - simulated}
